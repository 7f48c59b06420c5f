/** A 2D canvas that draws nothing and notes every call of its context as `[name, ...arguments]`. */
export function createRecordingCanvas(calls: unknown[][]) {
  const recorder =
    (name: string | symbol) =>
    (...args: unknown[]) => {
      calls.push([name, ...args])
      // Serves as the answer of both `measureText` and `createLinearGradient`.
      return { width: 7 * String(args[0]).length, addColorStop() {} }
    }
  const context = new Proxy({}, { get: (own, name) => (name in own ? Reflect.get(own, name) : recorder(name)) })
  return { getContext: () => context }
}
