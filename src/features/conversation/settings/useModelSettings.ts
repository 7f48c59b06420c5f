import { computed, ref, watch } from 'vue'
import { failureText } from '@/services/api/errorText'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { UserConfig } from '@/services/api/records/settings'
import type { ChatFrame } from '../chat/useChatFrame'
import { contextFillOf, type ContextFill } from './contextUsage'

type ModelChoice = Pick<UserConfig, 'model_id' | 'thinking_level'>

const COMPACTION_FAILED = '压缩设置保存失败'

/** The choice as the gateway has stored it. */
async function saveChoice(choice: ModelChoice): Promise<ModelChoice> {
  const reply = await GatewayApi.updateUserConfig(choice)
  return {
    model_id: reply.model_id ?? choice.model_id,
    thinking_level: reply.thinking_level ?? choice.thinking_level,
  }
}

/** Changes and saves the model, its thinking level and the compaction threshold. */
export function useModelSettings(frame: ChatFrame) {
  const { next, runChatAction, isChatScopeCurrent } = frame
  const compactionSaving = ref(false)

  // The same object while the figures stay, or every streamed frame would render the control again.
  const contextFill = computed<ContextFill>(before => {
    const model = frame.currentModel.value ?? { id: next.config.model_id }
    const fill = contextFillOf(next.shownTurns, model, next.session !== null)
    return before && JSON.stringify(before) === JSON.stringify(fill) ? before : fill
  })

  const mergeConfig = (fields: Partial<UserConfig>) => next.setConfig({ ...next.config, ...fields })

  /** Shown at once, and taken back when it cannot be saved. */
  function switchModel(id: string): void {
    const model = next.models.find(entry => entry.id === id)
    if (!model || id === next.config.model_id) return
    void runChatAction(async scope => {
      const { model_id, thinking_level } = next.config
      const choice = { model_id: id, thinking_level: model.thinking?.default ?? '' }
      mergeConfig(choice)
      try {
        const saved = await saveChoice(choice)
        if (isChatScopeCurrent(scope)) mergeConfig(saved)
      } catch (failure) {
        if (isChatScopeCurrent(scope)) mergeConfig({ model_id, thinking_level })
        throw failure
      }
    })
  }

  function setThinkingLevel(level: string): void {
    void runChatAction(async ({ generation }) => {
      const saved = await saveChoice({ model_id: next.config.model_id, thinking_level: level })
      if (next.generation === generation) mergeConfig(saved)
    })
  }

  /** Null returns to the platform's default. */
  async function setThreshold(percent: number | null): Promise<void> {
    if (compactionSaving.value) return
    const { generation } = next
    compactionSaving.value = true
    try {
      const compaction = await GatewayApi.updateCompaction(percent)
      if (next.generation === generation) mergeConfig({ compaction })
    } catch (failure) {
      if (next.generation === generation) frame.showError(failureText(failure, COMPACTION_FAILED))
    } finally {
      if (next.generation === generation) compactionSaving.value = false
    }
  }

  watch(
    () => next.generation,
    () => (compactionSaving.value = false),
  )

  return { contextFill, compactionSaving, switchModel, setThinkingLevel, setThreshold }
}
