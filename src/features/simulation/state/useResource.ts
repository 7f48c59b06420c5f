import { shallowReactive } from 'vue'
import { errorText } from '@/services/api/errorText'
import type { Query } from '@/services/api/operations/calls'
import { isSameData } from '@/utils/sameData'
import type { UnknownRecord } from '@/utils/values'
import { SimulationAccountsApi, type SimulationResourceName } from '../api/accountsApi'
import type { AccountScope } from './accountScope'

interface ResourceOptions<Data> {
  name: SimulationResourceName
  query?: Query
  /** Also asked what an empty reply means, which is the data before the first load. */
  read(reply: UnknownRecord): Data
}

/** One resource of the selected account. A failed load leaves the last data beside its error. */
export function useResource<Data>(scope: AccountScope, { name, query, read }: ResourceOptions<Data>) {
  const guard = scope.createGuard()
  const resource = shallowReactive({ data: read({}), isKnown: false, error: '', isAwaited: false, load, retry })

  async function load() {
    const isWanted = guard.begin()
    // A poll must not bring the placeholder back, neither over data nor over an error.
    resource.isAwaited = !resource.isKnown && !resource.error
    try {
      const data = read(await SimulationAccountsApi.resource(scope.id.value, name, query))
      if (!isWanted()) return
      // Equal data keeps its identity, so nothing is computed or drawn again.
      if (!isSameData(data, resource.data)) resource.data = data
      resource.isKnown = true
      resource.error = ''
    } catch (failure) {
      if (!isWanted()) return
      resource.error = errorText(failure)
    }
    resource.isAwaited = false
  }

  /** A stopped account is not polled, so nothing else would read it again. */
  function retry() {
    resource.error = ''
    return load()
  }

  scope.onInterrupt(() => (resource.isAwaited = false))
  scope.onChange(() => {
    resource.isKnown = false
    resource.data = read({})
    resource.error = ''
  })

  return resource
}
