import type { Sandbox } from './sandbox'

export interface Callbacks {
  success?(result: object): void
  fail?(result: object): void
  complete?(result: object): void
}

/** Answers a `wx` call as WeChat does: later, and with `complete` last. */
export function answer(
  sandbox: Sandbox,
  call: Callbacks | undefined,
  result: { errMsg: string; [key: string]: unknown },
) {
  sandbox.later(() => {
    if (result.errMsg.endsWith(':ok')) call?.success?.(result)
    else call?.fail?.(result)
    call?.complete?.(result)
  })
}
