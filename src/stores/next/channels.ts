/** The store's own subscriptions by channel name, each with the function that ends it. */
export interface Channels {
  has(channel: string): boolean
  add(channel: string, release: () => void): void
  release(channel: string): void
  /** Releases the channels whose name begins with `prefix`; without one, all. */
  releaseAll(prefix?: string): void
}

export function createChannels(): Channels {
  const subscriptionReleases = new Map<string, () => void>()

  function release(channel: string): void {
    const end = subscriptionReleases.get(channel)
    subscriptionReleases.delete(channel)
    end?.()
  }

  function releaseAll(prefix = ''): void {
    for (const channel of [...subscriptionReleases.keys()]) {
      if (channel.startsWith(prefix)) release(channel)
    }
  }

  return {
    has: channel => subscriptionReleases.has(channel),
    add: (channel, end) => void subscriptionReleases.set(channel, end),
    release,
    releaseAll,
  }
}
