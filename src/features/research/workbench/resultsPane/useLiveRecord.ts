import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { usePollingWhile } from '@/components/timing/usePolling'
import { failureText } from '@/services/api/errorText'
import type { ResearchRun, TuningBatch } from '@/services/api/records/research'
import { researchChannel } from '@/stores/next/workbench/researchKinds'
import { useRequestGuard } from '@/stores/requestGuard'
import type { UnknownRecord } from '@/utils/values'
import { isOtherAttempt, mergeRunAttempt, runKey } from '../../results/runIdentity'
import { isTerminalResearchStatus } from '../../results/runStatus'
import type { Context } from '../core/context'
import type { Actions } from '../core/useActions'
import type { OpenDocument } from '../document/useOpenDocument'
import { liveRecordOf, mergeRealtime, viewSignature, withUnchangedOf, type LiveKind } from './mergeRealtime'
import type { Connection } from './useConnection'

const POLL_PAUSE_MS = 2_000
const NO_VIEW: UnknownRecord = {}

interface Needs extends Context {
  doc: OpenDocument
  actions: Actions
  connection: Connection
}

interface Subject<Item> {
  liveKind: LiveKind
  read(id: string): Promise<Item>
  /** Only then is it subscribed, fetched again and polled. */
  isWatched(): boolean
  foreignText: string
  failureText: string
}

/** Keeps the open run or tuning current: by its channel, and by polling while the socket is down. */
export function useLiveRecord<Item extends ResearchRun | TuningBatch>(needs: Needs, subject: Subject<Item>) {
  const { next, doc, actions, connection } = needs
  const { liveKind } = subject
  const fetched = shallowRef<Item | null>(null)
  const subscribedId = ref('')
  let fetchedFor = ''
  let shownFailure = ''

  const id = computed(() => fetched.value?.id ?? '')
  const live = computed(() => {
    const view = subscribedId.value ? next.researchViews[researchChannel(liveKind, subscribedId.value)] : undefined
    return view ? liveRecordOf(liveKind, view) : NO_VIEW
  })
  const record = computed(() => {
    const known = fetched.value
    if (!known || live.value === NO_VIEW || known.research_cursor === live.value.research_cursor) return known
    return mergeRunAttempt(known, { ...live.value, id: known.id } as Partial<Item>)
  })
  /** Changes with the record and with its attempt. */
  const key = computed(() => (record.value ? runKey(record.value) : ''))
  const watchedId = computed(() => (subject.isWatched() ? id.value : ''))
  const readReason = computed(() => [watchedId.value, viewSignature(live.value), doc.scopeKey].join())
  const guard = useRequestGuard(
    () => doc.scopeKey,
    () => watchedId.value,
    () => key.value,
  )

  /** What the channel has told stays in the record: the view that the store keeps would only grow stale. */
  function release() {
    if (!subscribedId.value) return
    fetched.value = record.value
    next.unsubscribeResearch(liveKind, subscribedId.value)
    subscribedId.value = ''
  }

  function syncSubscription() {
    if (watchedId.value === subscribedId.value) return
    release()
    if (!watchedId.value || !fetched.value) return
    next.subscribeResearch(liveKind, watchedId.value, fetched.value)
    subscribedId.value = watchedId.value
  }

  /** Makes a record that was just read the open one. */
  function show(item: Item | null) {
    guard.cancel()
    release()
    fetched.value = item
    syncSubscription()
    fetchedFor = readReason.value
  }

  /** Waits for a call that answers with the open record, and merges the reply. */
  async function update(call: Promise<Item>, isWanted: () => boolean) {
    const cursorBefore = live.value.research_cursor
    const reply = await call
    const shown = record.value
    if (!isWanted() || !shown) return
    if (reply.id !== shown.id) throw new Error(subject.foreignText)
    // A new attempt comes by the channel, as long as there is one.
    if (isOtherAttempt(shown, reply) && !connection.isDown) return

    const merged = isOtherAttempt(live.value, reply) ? reply : mergeRealtime(liveKind, live.value, reply, cursorBefore)
    fetched.value = withUnchangedOf(shown, { ...merged, research_cursor: live.value.research_cursor }) as Item
  }

  async function refresh() {
    if (!watchedId.value) return
    const isWanted = guard.begin()
    try {
      await update(subject.read(watchedId.value), isWanted)
      if (isWanted() && shownFailure && actions.errorText === shownFailure) actions.showError('')
      shownFailure = ''
    } catch (error) {
      if (!isWanted()) return
      shownFailure = failureText(error, subject.failureText)
      actions.showError(shownFailure)
    }
  }

  doc.onClose(() => show(null))
  watch(watchedId, syncSubscription)
  onScopeDispose(release)
  watch(readReason, reason => {
    if (reason !== fetchedFor) void refresh()
    fetchedFor = ''
  })
  watch(
    () => connection.isUp,
    isUp => isUp && refresh(),
  )
  usePollingWhile(
    () => connection.isDown && watchedId.value !== '' && !isTerminalResearchStatus(record.value?.status),
    refresh,
    { pauseMs: POLL_PAUSE_MS, startsWithPause: true },
  )

  return { id, key, record, show, update }
}
