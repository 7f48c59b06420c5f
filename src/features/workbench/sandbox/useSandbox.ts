/*
 * Reads the sandbox's status in a polling loop while the panel is active, the page visible and a
 * scope given, and offers prewarming, saving the idle time and copying a summary. A reply updates
 * the status, corrects the server clock and so decides when the next read is due. The write ref
 * admits one write at a time, and reads are held back while an idle time is being saved. Replies
 * are checked against the scope they were asked for, since a change of scope wipes all state at
 * once.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { usePageVisible } from '@/components/layout/usePageVisible'
import { usePollingWhile } from '@/components/timing/usePolling'
import { copyText } from '@/platform/input/clipboard'
import { failureText } from '@/services/api/errorText'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { SandboxStatus } from '@/services/api/records/sandbox'
import { useRequestGuard, type IsWanted } from '@/stores/requestGuard'
import { idleDeadlineOf, instantOf } from './sandboxStatus'
import { sandboxSummary } from './sandboxTexts'
import { useServerClock } from './useServerClock'

const BUSY_PAUSE_MS = 5_000
const QUIET_PAUSE_MS = 30_000
const BUSY_STATES = ['starting', 'running', 'stopping']

type Write = { kind: 'prewarm' } | { kind: 'preset'; seconds: number }

export interface NextWorkbenchSandboxProps {
  active?: boolean
  scope?: string
  sessionId?: string
  modelId?: string
  activeRunId?: string | null
}

/** Follows the sandbox while it can be seen. Nothing is kept over a hide or a change of scope. */
export function useSandbox(props: Readonly<NextWorkbenchSandboxProps>) {
  const status = shallowRef<SandboxStatus | null>(null)
  const write = shallowRef<Write | null>(null)
  const error = ref('')
  const notice = ref('')
  /** The last deadline that caused a read: a server that is late with the shutdown must not be asked in a loop. */
  let handledDeadline: number | undefined

  const isPageVisible = usePageVisible()
  const isLive = computed(() => Boolean(props.active) && isPageVisible.value)
  const isBusy = computed(() => write.value !== null)
  // Set only while an idle time is being saved; a prewarm leaves it undefined, so polling goes on
  // beside it.
  const pendingPreset = computed(() => (write.value?.kind === 'preset' ? write.value.seconds : undefined))
  const deadline = computed(() => idleDeadlineOf(status.value))
  /** Empty while nothing may be read. */
  const liveScope = computed(() => (isLive.value && props.scope) || '')

  const guard = useRequestGuard(() => liveScope.value)
  // The clock needs to tick only when there is a deadline to count down to or a metrics sample
  // whose age can change.
  const clock = useServerClock(() => deadline.value !== undefined || status.value?.metrics?.sampled_at !== undefined)
  const poller = usePollingWhile(() => liveScope.value !== '', refreshSandboxStatus, { pauseMs: pauseBeforeNextRead })

  function noteDueDeadline() {
    if (deadline.value !== undefined && deadline.value <= clock.exactNow()) handledDeadline = deadline.value
  }

  function pauseBeforeNextRead(): number | null {
    // There is no next read to plan during a save; saveIdleTime asks for a new pause once it is
    // over.
    if (pendingPreset.value !== undefined) return null
    const pauseMs =
      props.activeRunId || BUSY_STATES.includes(status.value?.state ?? '') ? BUSY_PAUSE_MS : QUIET_PAUSE_MS
    // A deadline that already caused a read no longer shortens the pause, so a sandbox still up
    // after it is polled at the normal pace.
    if (deadline.value === undefined || deadline.value === handledDeadline) return pauseMs
    // The read is brought forward to the deadline: with 3 s left, a quiet pause of 30 s shrinks to
    // 3 s. An overdue deadline gives 0, not a negative pause.
    return Math.min(pauseMs, Math.max(0, deadline.value - clock.exactNow()))
  }

  async function refreshSandboxStatus(isWanted: IsWanted) {
    // A read beside the save could bring the old idle time back.
    if (pendingPreset.value !== undefined) return
    // Marked before the request, so that a failed read does not leave the deadline unhandled and
    // cause retries without a pause.
    noteDueDeadline()
    try {
      const reply = await GatewayApi.profile.sandbox()
      if (!isWanted()) return
      status.value = reply
      // The clock must be set before the second check, which compares the new deadline with the
      // corrected time. A reply whose deadline has already passed is thereby marked as handled
      // too.
      clock.setTo(instantOf(status.value.server_time))
      noteDueDeadline()
      error.value = ''
    } catch (failure) {
      if (isWanted()) error.value = failureText(failure, '沙箱状态暂时无法更新')
    }
  }

  function refresh() {
    // During a write the request is dropped, not queued.
    if (!isBusy.value) poller.restart()
  }

  function beginAction(): IsWanted {
    error.value = ''
    notice.value = ''
    return guard.capture()
  }

  async function prewarmSandbox() {
    if (isBusy.value || !isLive.value) return
    const isWanted = beginAction()
    write.value = { kind: 'prewarm' }
    try {
      const { sessionId, modelId } = props
      // Empty ids are sent as undefined, not as empty strings.
      await GatewayApi.profile.prewarm({ session_id: sessionId || undefined, model_id: modelId || undefined })
      if (!isWanted()) return
      notice.value = '预热请求已提交'
      poller.restart()
    } catch (failure) {
      if (isWanted()) error.value = failureText(failure, '预热请求失败')
    } finally {
      // After a change of scope, forget has already cleared write, and a newer action may have set
      // it again; clearing it here would unlock that one too early.
      if (isWanted()) write.value = null
    }
  }

  async function saveIdleTime(seconds: number) {
    const before = status.value
    // Without a status there is nothing to compare with or to build the saved status from, and an
    // unchanged value needs no request.
    if (isBusy.value || !before || seconds === before.idle_seconds) return
    const isWanted = beginAction()
    write.value = { kind: 'preset', seconds }
    // Comes after write is set, so that a read started by this restart returns at once without
    // asking the server.
    poller.restart()
    try {
      const saved = await GatewayApi.profile.updateSandbox(seconds)
      if (!isWanted()) return
      // The deadline has moved, and only the next read tells where to.
      status.value = { ...before, idle_seconds: saved, idle_deadline_at: undefined }
      notice.value = '空闲回收设置已保存'
    } catch (failure) {
      if (!isWanted()) return
      error.value = failureText(failure, '设置保存失败')
    }
    // Must be cleared before the reschedule, because pauseBeforeNextRead returns null while a
    // preset is pending. This runs after a failure too, so polling resumes either way.
    write.value = null
    poller.reschedule()
  }

  async function copySandboxStatus() {
    if (!status.value) return
    // Copying changes nothing on the server, so it neither waits for a write nor blocks one; the
    // guard only keeps its message out of a new scope.
    const isWanted = guard.capture()
    const isCopied = await copyText(sandboxSummary(status.value, clock.shownNow.value))
    if (!isWanted()) return
    notice.value = isCopied ? '已复制沙箱状态' : ''
    if (!isCopied) error.value = '复制失败，请重试'
  }

  function forget() {
    status.value = null
    write.value = null
    error.value = ''
    notice.value = ''
    handledDeadline = undefined
    clock.reset()
  }

  // Runs in the same step as the change, so the old scope's status is gone before anything can
  // render or act on it.
  watch(liveScope, forget, { flush: 'sync' })
  // Coming into sight starts the loop by itself.
  watch([liveScope, () => props.activeRunId], (_now, [scopeBefore]) => scopeBefore && refresh())

  return {
    status,
    serverNow: clock.shownNow,
    error,
    notice,
    isLive,
    isBusy,
    pendingPreset,
    refresh,
    prewarmSandbox,
    saveIdleTime,
    copySandboxStatus,
  }
}
