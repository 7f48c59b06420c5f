import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { useDelay } from '@/components/timing/useDelay'
import { failureText } from '@/services/api/errorText'
import type { FactorBinding, ResearchVersion } from '@/services/api/records/research'
import { useRequestGuard } from '@/stores/requestGuard'
import { mergeById } from '@/utils/paging'
import { researchApiOf } from '../../kinds'
import type { Context } from '../core/context'
import type { Actions } from '../core/useActions'
import type { OpenDocument } from '../document/useOpenDocument'
import type { Editing } from './useEditing'

const SEARCH_DELAY_MS = 300
const PAGE_SIZE = 50

interface Needs extends Context {
  doc: OpenDocument
  actions: Actions
  editing: Editing
}

export type FactorBindings = ReturnType<typeof useFactorBindings>

/** The saved versions of factors that a strategy can trade on. */
export function useFactorBindings({ api, isShown, doc, actions, editing }: Needs) {
  const guard = useRequestGuard(() => doc.scopeKey)
  const searchDelay = useDelay(loadFactorVersions, SEARCH_DELAY_MS)
  const search = ref('')
  const versions = shallowRef<ResearchVersion[]>([])
  const cursor = ref<string | null>(null)
  const isLoading = ref(false)
  const shownVersion = shallowRef<ResearchVersion | null>(null)
  /** A factor of which no version is chosen yet. Until one is, the strategy keeps its binding. */
  const nextFactor = shallowRef<{ id: string; name: string } | null>(null)

  const factors = computed(() =>
    mergeById(
      versions.value.map(({ factor_id: id = '', factor_title, title }) => ({
        id,
        name: String(factor_title || title || id),
      })),
    ),
  )
  const factorId = computed(() => nextFactor.value?.id ?? editing.contents.bindingFactorId)
  const versionChoices = computed(() =>
    versions.value.filter(version => !factorId.value || version.factor_id === factorId.value),
  )

  async function loadFactorVersions(more = false) {
    searchDelay.cancel()
    if (!doc.asset || !isShown() || (more && (isLoading.value || !cursor.value))) return
    const isWanted = guard.begin()
    const query = { market: doc.asset.market, limit: PAGE_SIZE, q: search.value.trim() }
    isLoading.value = true
    try {
      const page = await api.factorVersions({ ...query, cursor: more ? cursor.value : null })
      if (!isWanted()) return
      versions.value = mergeById([...(more ? versions.value : []), ...page.versions])
      cursor.value = page.next_cursor
    } catch (error) {
      if (isWanted()) actions.showError(failureText(error, '因子版本读取失败'))
    }
    if (isWanted()) isLoading.value = false
  }

  function forgetVersions(text: string) {
    guard.cancel()
    searchDelay.cancel()
    search.value = text
    versions.value = []
    cursor.value = null
    isLoading.value = false
  }

  function setSearch(text: string) {
    forgetVersions(text)
    searchDelay.restart()
  }

  function chooseFactor(id: string) {
    if (!id) editing.edit({ bindingFactorId: '', bindingVersionId: '' })
    const isOther = id !== editing.contents.bindingFactorId
    nextFactor.value = (isOther && factors.value.find(factor => factor.id === id)) || null
  }

  /** The factor is noted now: the list that names it may be gone by the time of the save. */
  function chooseVersion(versionId: string) {
    const chosen = versions.value.find(version => version.id === versionId)?.factor_id
    editing.edit({ bindingVersionId: versionId, bindingFactorId: chosen ?? factorId.value })
    nextFactor.value = null
  }

  function factorBindingBody(): FactorBinding | null {
    const { bindingVersionId, bindingFactorId } = editing.contents
    if (!bindingVersionId) return null
    if (!bindingFactorId) throw new Error('请重新选择可用的同市场因子版本')
    return { factor_id: bindingFactorId, factor_version_id: bindingVersionId }
  }

  async function showBoundVersion() {
    const { bindingVersionId } = editing.contents
    if (!bindingVersionId) return
    await actions.runAction(async inScope => {
      const version = await inScope(researchApiOf('factor').version(bindingVersionId))
      if (bindingVersionId === editing.contents.bindingVersionId) shownVersion.value = version
    })
  }

  function closeBoundVersion() {
    shownVersion.value = null
  }

  doc.onClose(() => {
    nextFactor.value = null
    forgetVersions('')
    closeBoundVersion()
  })
  watch(
    () => doc.scopeKey,
    () => (isLoading.value = false),
  )

  return reactive({
    search,
    factors,
    factorId,
    nextFactor,
    versionChoices,
    hasMore: computed(() => cursor.value !== null),
    isLoading,
    shownVersion,
    loadFactorVersions,
    setSearch,
    chooseFactor,
    chooseVersion,
    factorBindingBody,
    showBoundVersion,
    closeBoundVersion,
  })
}
