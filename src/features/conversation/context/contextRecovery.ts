/** Runs the gateway's context jobs and reads a pending context again. It holds no screen state. */
import { isFinalRefusal } from '@/services/api/apiError'
import { failureText } from '@/services/api/errorText'
import type { ContextJob, SessionContext } from '@/services/api/records/sessions'
import { ignore } from '@/utils/attempt'
import {
  isContextJobActive,
  isContextPending,
  isJobOfSession,
  jobFailureText,
  normalizeSessionContext,
} from './sessionContext'

type ContextJobKind = 'ensure' | 'restore'

/**
 * Compared as a whole in serialised form, so a change in any of these fields makes work in
 * progress stale.
 */
interface ContextScope {
  userId: string
  generation: number
  sessionId: string
  pathId: string | null
  navigationGeneration: number
}

interface JobRequest {
  request_id: string
  expected_revision: number
}

export interface ContextRecoveryOptions {
  /**
   * Undefined means that there is nothing to recover for; neither a run nor a reread starts then.
   */
  scope(): ContextScope | undefined
  /** The context that the screen holds. */
  initial(): SessionContext | undefined
  read(sessionId: string): Promise<SessionContext | undefined>
  action(kind: ContextJobKind, sessionId: string, body: JobRequest): Promise<ContextJob | undefined>
  job(jobId: string): Promise<ContextJob | undefined>
  requestId(): string
  publish(context: SessionContext): void
  working(isWorking: boolean): void
  /** The empty text clears it. */
  error(text: string): void
}

const REREAD_MS = 1500
const JOB_POLL_MS = 650

export function createContextRecovery(options: ContextRecoveryOptions) {
  // Raised by each `stopWork`. Work that noted an older number may finish its awaits but no longer
  // publishes.
  let epoch = 0
  let isForeground = true
  let isDisposed = false
  let isRunning = false
  let rereadTimer: ReturnType<typeof setTimeout> | undefined
  let endWait = ignore
  /** Kept until the gateway has accepted or refused it, so that a repeat after a lost reply starts no second job. */
  let attempt: { key: string; body: JobRequest } | undefined

  const contextScopeKey = () => JSON.stringify(options.scope())
  const isIdle = () => !isRunning && isForeground && !isDisposed

  // Notes epoch and scope now and answers a check for later. Both are needed: the scope can change
  // without a call to this module, and work can be stopped within the same scope.
  function watchForChange(): () => boolean {
    const noted = { epoch, key: contextScopeKey() }
    return () => epoch === noted.epoch && contextScopeKey() === noted.key
  }

  function stopWork(): void {
    epoch += 1
    clearTimeout(rereadTimer)
    // Wakes a run that waits for its next poll, so it ends at once. Clearing its timer alone would
    // leave its promise unresolved for good.
    endWait()
    isRunning = false
    options.working(false)
  }

  function waitForNextPoll(): Promise<void> {
    return new Promise(resolve => {
      const timer = setTimeout(resolve, JOB_POLL_MS)
      endWait = () => {
        clearTimeout(timer)
        resolve()
      }
    })
  }

  // The same kind in the same scope gets the stored body back, even if the context's revision has
  // moved: a request sent with 3 is repeated with 3. Another kind or scope replaces it.
  function requestFor(kind: ContextJobKind, context: SessionContext): JobRequest {
    const key = `${kind}:${contextScopeKey()}`
    if (attempt?.key !== key)
      attempt = { key, body: { request_id: options.requestId(), expected_revision: context.revision } }
    return attempt.body
  }

  /** After a refusal, most likely of an old revision: the next try goes out with the present one. */
  async function startAfresh(sessionId: string, isCurrent: () => boolean): Promise<void> {
    attempt = undefined
    // A failed read is swallowed here, so the caller still throws the refusal itself and not this
    // second failure.
    const context = normalizeSessionContext(await options.read(sessionId).catch(ignore))
    if (context && isCurrent()) options.publish(context)
  }

  // Asks for the job, polls it until it is no longer active and reads the context once more. Each
  // await goes through `wanted`, except the reread after a refusal, which checks `isCurrent`
  // itself.
  async function runJob(kind: ContextJobKind, sessionId: string, isCurrent: () => boolean): Promise<SessionContext> {
    /** Throws once the run is overtaken; `run` keeps quiet about that. */
    async function wanted<Result>(step: Promise<Result>): Promise<Result> {
      const result = await step
      if (!isCurrent()) throw new Error('Overtaken')
      return result
    }

    const before = options.initial() ?? normalizeSessionContext(await wanted(options.read(sessionId)))
    if (!before) throw new Error('会话上下文响应无效')
    options.publish(before)

    const accepted = await wanted(options.action(kind, sessionId, requestFor(kind, before))).catch(async failure => {
      if (isFinalRefusal(failure)) await startAfresh(sessionId, isCurrent)
      throw failure
    })
    if (!isJobOfSession(accepted, sessionId)) throw new Error('会话上下文任务响应无效')
    // Accepted, so a later run is a new request and needs its own id.
    attempt = undefined

    // The session's channel may have brought a newer context meanwhile, which the job must not take back.
    const withJob = (job: ContextJob) => ({ ...(options.initial() ?? before), job })
    let job = accepted
    options.publish(withJob(job))
    // Waits before each poll, the first included. A job that is already finished when accepted
    // skips the loop.
    while (isContextJobActive(job)) {
      await wanted(waitForNextPoll())
      const polled = await wanted(options.job(job.id))
      if (!isJobOfSession(polled, sessionId) || polled.id !== job.id) throw new Error('会话恢复任务与当前会话不匹配')
      job = polled
      options.publish(withJob(job))
    }

    // The job's status alone does not show the resulting context. If this read brings nothing
    // valid, the held context with the finished job is used.
    const after = normalizeSessionContext(await wanted(options.read(sessionId)))
    const context = after ? { ...after, job } : withJob(job)
    options.publish(context)
    // Published before this check, so the screen has the latest context even when the run ends in
    // an error.
    const failure = jobFailureText(job, context)
    if (failure) throw new Error(failure)
    return context
  }

  /** The ready context; nothing when the run did not start or was overtaken. */
  async function run(kind: ContextJobKind): Promise<SessionContext | undefined> {
    const scope = options.scope()
    if (!scope || !isIdle()) return undefined
    // Cancels a planned reread and makes one in flight stale. It raises the epoch, so `ownEpoch`
    // and `isCurrent` must be taken after it.
    stopWork()
    const ownEpoch = epoch
    const isCurrent = watchForChange()
    isRunning = true
    options.error('')
    options.working(true)

    try {
      return await runJob(kind, scope.sessionId, isCurrent)
    } catch (failure) {
      // Covers the "Overtaken" error as well as real failures that arrive too late to matter.
      if (!isCurrent()) return undefined
      options.error(failureText(failure, '会话恢复未完成，请重试'))
      throw failure
    } finally {
      // After a `stopWork` the flags may belong to a newer run. If only the scope changed, the
      // epoch is still the same and the flags are cleared here.
      if (epoch === ownEpoch) {
        isRunning = false
        options.working(false)
        // Comes after `isRunning` is reset, because `schedule` does nothing during a run.
        schedule()
      }
    }
  }

  // Plans a single reread, replacing an earlier one. Each reread plans the next, until the context
  // is no longer pending, work is stopped or the scope changes.
  function schedule(): void {
    clearTimeout(rereadTimer)
    const scope = options.scope()
    const held = options.initial()
    if (!isIdle() || !scope || !held || !isContextPending(held)) return

    const isCurrent = watchForChange()
    rereadTimer = setTimeout(async () => {
      const context = normalizeSessionContext(await options.read(scope.sessionId).catch(ignore))
      if (!isCurrent()) return
      // A failed or invalid read publishes nothing, and the next attempt follows after another
      // 1500 ms.
      if (context) options.publish(context)
      schedule()
    }, REREAD_MS)
  }

  // Also forgets the unanswered request, so the next run gets a new id. Going to the background
  // keeps it, and a repeat afterwards reuses the id.
  function cancel(): void {
    stopWork()
    attempt = undefined
  }

  // Leaving the foreground ends a run quietly, and returning resumes only the rereading; the run
  // itself has to be started again.
  function setForeground(isInForeground: boolean): void {
    isForeground = isInForeground
    if (isForeground) schedule()
    else stopWork()
  }

  function dispose(): void {
    // Never reset, so later calls to `run` and `schedule` have no effect.
    isDisposed = true
    cancel()
  }

  return { run, schedule, cancel, setForeground, dispose }
}
