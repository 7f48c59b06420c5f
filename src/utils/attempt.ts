/**
 * Runs something whose failure must not disturb the caller, such as a call that only some platforms have.
 * Answers undefined when it throws; the rejection of a promise that it returns is swallowed too.
 */
export function attempt<T>(action: () => T): T | undefined {
  try {
    const result = action()
    if (result instanceof Promise) result.catch(ignore)
    return result
  } catch {
    return undefined
  }
}

/** The callback for a failure that needs no answer. */
export function ignore(): void {}
