const MAX_RESULTS = 64

/** Shares results between the gateways of one process. Nobody may change a result. */
export function memoized<Input, Result>(compute: (input: Input) => Result): (input: Input) => Result {
  const results = new Map<string, Result>()
  return input => {
    const key = JSON.stringify(input)
    const result = results.get(key) ?? compute(input)
    results.delete(key)
    results.set(key, result)
    if (results.size > MAX_RESULTS) results.delete([...results.keys()][0])
    return result
  }
}
