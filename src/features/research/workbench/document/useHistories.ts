import { reactive, ref, shallowRef } from 'vue'
import { failureText } from '@/services/api/errorText'
import { useRequestGuard } from '@/stores/requestGuard'
import type { Context } from '../core/context'
import type { OpenDocument } from './useOpenDocument'

interface Needs extends Context {
  doc: OpenDocument
}

function useHistory<Item extends { id: string }>(
  { doc }: Needs,
  read: (assetId: string) => Promise<Item[]>,
  failure = '历史读取失败，请重试',
) {
  const guard = useRequestGuard()
  const items = shallowRef<Item[]>([])
  const isLoading = ref(false)
  const errorText = ref('')

  async function load() {
    if (!doc.assetId) return
    const isWanted = guard.begin()
    isLoading.value = true
    errorText.value = ''
    try {
      const list = await read(doc.assetId)
      if (isWanted()) items.value = list
    } catch (error) {
      if (isWanted()) errorText.value = failureText(error, failure)
    }
    if (isWanted()) isLoading.value = false
  }

  /** Takes the place of the entry with its id, or goes first. */
  function put(item: Item) {
    const isListed = items.value.some(({ id }) => id === item.id)
    items.value = isListed ? items.value.map(old => (old.id === item.id ? item : old)) : [item, ...items.value]
  }

  doc.onClose(() => {
    guard.cancel()
    items.value = []
    isLoading.value = false
    errorText.value = ''
  })

  return reactive({ items, isLoading, errorText, load, put })
}

export type Histories = ReturnType<typeof useHistories>

/** The lists that belong to the open asset, the newest entry first. */
export function useHistories(needs: Needs) {
  const { kind, api } = needs
  const readRuns = kind === 'factor' ? api.analyses : api.backtests
  const readSnapshots = async (id: string) => (kind === 'factor' ? (await api.snapshots(id)).snapshots : [])
  return {
    versions: useHistory(needs, async id => (await api.versions(id)).versions),
    runs: useHistory(needs, async id => (await readRuns(id)).runs),
    tunings: useHistory(needs, async id => (await api.tunings(id)).tunings),
    snapshots: useHistory(needs, readSnapshots, '分析快照读取失败'),
  }
}
