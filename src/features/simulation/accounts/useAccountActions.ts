import { reactive, ref } from 'vue'
import { confirmDialog, type ConfirmOptions } from '@/components/dialog/dialogs'
import { errorText } from '@/services/api/errorText'
import type { Query } from '@/services/api/operations/calls'
import { useRequestGuard } from '@/stores/requestGuard'
import { SimulationAccountsApi, type ControlAction, type SimulationDownload } from '../api/accountsApi'
import type { AccountScope } from '../state/accountScope'

export type AccountAction = ControlAction | 'delete'

const Questions: Partial<Record<AccountAction, ConfirmOptions>> = {
  stop: { title: '停止仿真盘', content: '停止后策略不再下单；已有持仓不会自动平仓。' },
  delete: { title: '删除仿真盘', content: '删除此仿真盘后将无法恢复。', danger: true },
}

/** What the user does to the selected account, one thing at a time. Buttons stay disabled until `onDone` ends. */
export function useAccountActions(scope: AccountScope, onDone: (action: AccountAction) => Promise<void>) {
  const guard = scope.createGuard()
  // Switching windows while the dialog is open does not cancel the action.
  const questionGuard = useRequestGuard(() => scope.id.value)
  const isControlling = ref(false)
  const error = ref('')

  async function controlAccount(action: AccountAction) {
    const question = Questions[action]
    const isSameAccount = questionGuard.capture()
    if (isControlling.value || (question && !(await confirmDialog(question)))) return
    if (!isSameAccount() || !scope.canLoad()) return

    const isWanted = guard.capture()
    const id = scope.id.value
    isControlling.value = true
    error.value = ''
    try {
      await (action === 'delete' ? SimulationAccountsApi.remove(id) : SimulationAccountsApi.control(id, action))
      if (isWanted()) await onDone(action)
    } catch (failure) {
      if (isWanted()) error.value = errorText(failure)
    }
    if (isWanted()) isControlling.value = false
  }

  async function downloadSimulationFile(resource: SimulationDownload, query?: Query) {
    const isWanted = guard.capture()
    error.value = ''
    try {
      await SimulationAccountsApi.download(scope.id.value, resource, query, isWanted)
    } catch (failure) {
      if (isWanted()) error.value = errorText(failure)
    }
  }

  scope.onInterrupt(() => (isControlling.value = false))
  scope.onChange(() => (error.value = ''))

  return reactive({ isControlling, error, controlAccount, downloadSimulationFile })
}
