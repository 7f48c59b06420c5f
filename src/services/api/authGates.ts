/** The three slots through which the sign-in side plugs into the request layer. */
import { ApiError } from './apiError'

export interface RequestCredential {
  token: string
  userId: string | null
  locale: string
}

/** Filled while somebody is signed in. It is asked at every use, so no copy of a token can go stale. */
export const credentialProvider: { current: (() => RequestCredential | null) | null } = { current: null }

/** Each installation has a record of its own, so a run of an earlier one cannot write into a later one. */
interface Gate<Task = () => Promise<unknown>> {
  task: Task
  run?: Promise<void>
}

/** Told which token was rejected; undefined when nobody was signed in. */
type FailureHandler = (rejectedToken: string | undefined) => Promise<unknown>

let initializer: Gate | undefined
let failureHandler: Gate<FailureHandler> | undefined

export function installAuthInitializer(task: () => Promise<unknown>): void {
  initializer = { task }
}

/** Runs the initializer once; every caller, now or later, shares its outcome. */
export function awaitAuthInitialization(): Promise<void> {
  if (!initializer) return Promise.reject(new ApiError(503, 'AUTH_NOT_INITIALIZED', '认证尚未初始化'))
  return (initializer.run ??= runTask(initializer.task))
}

export function installAuthFailureHandler(task: FailureHandler): void {
  failureHandler = { task }
}

/** Ends the session after a rejected credential: one run, however many refusals arrive together. */
export function handleAuthFailure(): Promise<void> {
  const gate = failureHandler
  if (!gate) return Promise.resolve()
  // Noted at once: by the time the handler runs, another browser tab may have brought a new one.
  const rejectedToken = credentialProvider.current?.()?.token
  // A timer, not a microtask: the caller must get to read its error before the sign-out wipes it.
  return (gate.run ??= new Promise<void>(resolve => setTimeout(resolve, 0))
    .then(() => runTask(() => gate.task(rejectedToken)))
    .finally(() => (gate.run = undefined)))
}

async function runTask(task: () => Promise<unknown>): Promise<void> {
  await task()
}
