/** One frame at 60 Hz, for the engines that have no frame callback. */
const FRAME_MS = 16
/** A hidden browser tab draws no frames; what waits for one must still happen. */
const HIDDEN_FRAME_MS = 100

/** Runs `callback` once, before the next display frame. Returns the function that calls it off. */
export function onNextFrame(callback: () => void): () => void {
  if (typeof requestAnimationFrame !== 'function') {
    const timer = setTimeout(callback, FRAME_MS)
    return () => clearTimeout(timer)
  }

  const frame = requestAnimationFrame(run)
  const fallback = setTimeout(run, HIDDEN_FRAME_MS)

  function cancel(): void {
    cancelAnimationFrame(frame)
    clearTimeout(fallback)
  }

  function run(): void {
    cancel()
    callback()
  }

  return cancel
}
