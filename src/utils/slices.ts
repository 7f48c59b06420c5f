const SLICE_LENGTH = 64 * 1024
/** Half a frame. Counted in time, because the engine of an iPhone app is many times slower than a browser's. */
const WORK_MS = 8

/** Goes through `length` items slice by slice, with pauses in which the user's input is handled. */
export async function workInSlices(length: number, work: (from: number, to: number) => void): Promise<void> {
  let resumedAt = Date.now()
  for (let from = 0; from < length; from += SLICE_LENGTH) {
    if (Date.now() - resumedAt >= WORK_MS) {
      await new Promise<void>(resolve => setTimeout(resolve, 0))
      resumedAt = Date.now()
    }
    work(from, Math.min(length, from + SLICE_LENGTH))
  }
}
