import { computed, reactive, ref, watch } from 'vue'
import type { ConfirmOptions } from '@/components/dialog/dialogs'
import { useQuestion } from '@/components/dialog/useQuestion'
import { errorText } from '@/services/api/errorText'
import type { Query } from '@/services/api/operations/calls'
import { useRequestGuard } from '@/stores/requestGuard'
import { SimulationAccountsApi, type ControlAction, type SimulationDownload } from '../api/accountsApi'
import type { AccountScope } from '../state/accountScope'

export type AccountAction = ControlAction | 'delete'

const ActionNames: Record<AccountAction, string> = { start: '启动', restart: '重启', stop: '停止', delete: '删除' }

const Questions: Partial<Record<AccountAction, ConfirmOptions>> = {
  stop: { title: '停止仿真盘', content: '停止后策略不再下单；已有持仓不会自动平仓。' },
  delete: { title: '删除仿真盘', content: '删除此仿真盘后将无法恢复。', danger: true },
}

interface Needs {
  scope: AccountScope
  /** The account whose header is in view. */
  shownId(): string
  shownTitle(): string
  onDone(id: string, action: AccountAction): Promise<void>
}

/**
 * What the user does to accounts, one thing at a time for each. An action goes on, locks its account and is told
 * whatever is on screen when the reply comes. The buttons stay disabled until `onDone` ends.
 */
export function useAccountActions({ scope, shownId, shownTitle, onDone }: Needs) {
  const userGuard = useRequestGuard()
  // Not the screen's own guard: a look at another window would silently stop a download.
  const downloadGuard = useRequestGuard(() => scope.id.value)
  const ask = useQuestion(() => scope.id.value)
  const busyIds = reactive(new Set<string>())
  const failures = reactive(new Map<string, { text: string; fullText: string }>())
  const downloadError = ref('')

  const isControlling = computed(() => busyIds.has(scope.id.value))
  const error = computed(() => failures.get(scope.id.value)?.text || downloadError.value)
  /** A strategy that was not stopped runs on, so this is told beside other accounts as well. */
  const failuresElsewhere = computed(() =>
    [...failures].flatMap(([id, { fullText }]) => (id === shownId() ? [] : [{ id, text: fullText }])),
  )

  async function controlAccount(action: AccountAction) {
    const question = Questions[action]
    if (isControlling.value || (question && !(await ask(question)))) return

    const isSameUser = userGuard.capture()
    const id = scope.id.value
    const title = shownTitle()
    busyIds.add(id)
    failures.delete(id)
    downloadError.value = ''
    try {
      await (action === 'delete' ? SimulationAccountsApi.remove(id) : SimulationAccountsApi.control(id, action))
      if (isSameUser()) await onDone(id, action)
    } catch (failure) {
      const text = errorText(failure)
      if (isSameUser()) failures.set(id, { text, fullText: `“${title}”${ActionNames[action]}失败：${text}` })
    }
    if (isSameUser()) busyIds.delete(id)
  }

  async function downloadSimulationFile(resource: SimulationDownload, query?: Query) {
    const isWanted = downloadGuard.capture()
    failures.delete(scope.id.value)
    downloadError.value = ''
    try {
      await SimulationAccountsApi.download(scope.id.value, resource, query, isWanted)
    } catch (failure) {
      if (isWanted()) downloadError.value = errorText(failure)
    }
  }

  function forgetUser() {
    busyIds.clear()
    failures.clear()
  }

  scope.onChange(() => (downloadError.value = ''))
  // Its failure has been seen.
  watch(shownId, (_, leftId) => failures.delete(leftId), { flush: 'sync' })

  return reactive({
    isControlling,
    error,
    failuresElsewhere,
    controlAccount,
    downloadSimulationFile,
    dismissFailure: (id: string) => void failures.delete(id),
    forgetUser,
  })
}
