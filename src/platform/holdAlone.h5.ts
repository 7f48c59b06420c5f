import { ignore } from '@/utils/attempt'

/** A browser tab that is being reloaded has its work back before another takes it. */
const RELOAD_MS = 10_000

/** The latest request of this page for each name. It ends when the name has been let go. */
const ownRequests = new Map<string, Promise<unknown>>()

export function holdAlone(name: string, begin: () => void): () => void {
  // Offered to secure pages only, and by older browsers not at all.
  const locks = navigator.locks as LockManager | undefined
  if (!locks) {
    begin()
    return ignore
  }

  let isReleased = false
  let release = ignore
  const released = new Promise<void>(resolve => (release = resolve))

  async function hold(): Promise<void> {
    await ownRequests.get(name)
    while (!isReleased) {
      let isFree = false
      const request = locks!.request(name, { ifAvailable: true }, lock => {
        isFree = lock !== null
        if (!isFree || isReleased) return
        begin()
        return released
      })
      ownRequests.set(name, request)
      await request
      if (isFree) return
      await locks!.request(name, ignore)
      await new Promise(resolve => setTimeout(resolve, RELOAD_MS))
    }
  }

  hold().catch(ignore)
  return () => {
    isReleased = true
    release()
  }
}

export async function heldNames(): Promise<string[]> {
  const locks = navigator.locks as LockManager | undefined
  const { held = [] } = (await locks?.query()) ?? {}
  return held.flatMap(({ name }) => name ?? [])
}
