import { shallowReactive } from 'vue'
import { failureText } from '@/services/api/errorText'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { ChatFrame } from '../../chat/useChatFrame'
import { withEarlierPages, type ProcessState } from './processPages'
import { useVisitGuard } from './useVisitGuard'

const UNREAD: ProcessState = {}
const LOAD_FAILED = '执行过程加载失败，请重试'

/** The steps of finished turns, which the gateway serves apart from the turns, page by page. */
export function useProcessPages(frame: ChatFrame) {
  const { next } = frame
  const states = shallowReactive(new Map<string, ProcessState>())
  const guard = useVisitGuard(frame, () => states.clear())

  const processOf = (turnId: string) => states.get(turnId) ?? UNREAD

  async function loadTurnProcess(turnId: string, more: boolean): Promise<void> {
    const { page: earlier, isLoading } = processOf(turnId)
    if (!next.session || isLoading) return
    const isWanted = guard.capture()
    const { revision } = frame.captureChatScope()
    states.set(turnId, { page: earlier, isLoading: true })

    try {
      const query = { path_revision: revision, cursor: more ? earlier?.next_cursor : undefined }
      const page = await GatewayApi.sessions.turnProcess(next.session.id, turnId, query)
      if (!isWanted()) return

      const isOfThisPath = (page.path_revision ?? '') === revision
      if (isOfThisPath) next.mergeTurnProcessPage(page)
      states.set(turnId, { page: isOfThisPath ? withEarlierPages(page, more ? earlier : undefined) : earlier })
    } catch (failure) {
      if (isWanted()) states.set(turnId, { page: earlier, error: failureText(failure, LOAD_FAILED) })
    }
  }

  return { processOf, loadTurnProcess }
}
