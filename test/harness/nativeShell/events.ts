type Listener = (event: object) => void

/** The shell's kind of event source. Its functions work without `this`, so it can be spread into other objects. */
export function createEvents() {
  const listeners = new Map<string, Listener[]>()
  const listenersOf = (name: string) => listeners.get(name) ?? []

  return {
    addEventListener(name: string, listener: Listener) {
      listeners.set(name, [...listenersOf(name), listener])
    },
    removeEventListener(name: string, listener: Listener) {
      const others = listenersOf(name).filter(other => other !== listener)
      listeners.set(name, others)
    },
    fire(name: string, event: object = {}) {
      for (const listener of listenersOf(name)) listener(event)
    },
  }
}
