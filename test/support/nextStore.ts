/** The `next` store against the local gateway, without screens. */
import type { GatewayOptions } from '@gateway/index'
import { createPinia } from 'pinia'
import { afterEach, vi } from 'vitest'
import { realtimeClient } from '@/services/realtime/realtimeClient'
import { useNextStore, type NextStore } from '@/stores/next'
import { lendCredential, useGateway } from './gateway'

/** Waits until `condition` holds; fails with its source text when it never does. */
export async function until(condition: () => unknown, timeout = 15_000): Promise<void> {
  await vi.waitFor(
    () => {
      if (!condition()) throw new Error(`Never came true: ${condition}`)
    },
    { timeout, interval: 5 },
  )
}

/** Call it once at the top of a test file. Each test gets a gateway of its own, without sample conversations. */
export function useNextRig(options: GatewayOptions = {}) {
  const gateway = useGateway({ sampleData: false, ...options })
  let current: NextStore | undefined

  /** As when the system kills the app: nothing more is saved, and replies still on their way are lost. */
  function kill(): void {
    if (!current) return
    current.dispose()
    current.generation += 1
    current.$dispose()
    current = undefined
    realtimeClient.destroy()
  }

  /** A fresh store with a signed-in user, not yet initialised. One that was running is killed; storage stays. */
  function launch(userId = 1001): NextStore {
    kill()
    lendCredential(gateway, userId)
    current = useNextStore(createPinia())
    return current
  }

  /** Starts the app, or restarts it, and waits until it is loaded and connected. */
  async function start(userId = 1001): Promise<NextStore> {
    const next = launch(userId)
    await next.initialize(String(userId))
    await realtimeClient.connect()
    return next
  }

  /** Waits until no run can go on and the store shows the open session's stored turns, with every run ended. */
  async function settle(next: NextStore): Promise<void> {
    await gateway.conversation.whenIdle()
    const statuses = (turns: NextStore['turns']) => turns.map(turn => [turn.id, turn.runs.map(run => run.status)])
    await until(() => {
      if (!next.session || next.currentRunId || next.loading) return false
      const stored = gateway.conversation.turns(next.session.id).slice(-next.turns.length)
      return JSON.stringify(statuses(next.turns)) === JSON.stringify(statuses(stored))
    })
  }

  afterEach(kill)

  return { gateway, launch, start, restart: start, kill, settle }
}
