import { startGateway, type Gateway } from '../../gateway/index'
import type { StartOptions } from './session'

export interface OpenApp {
  gateway: Gateway
  /** What the app threw and nobody caught. A test that expects an entry takes it out. */
  errors: string[]
  /** Addresses outside the gateway that the app tried to reach. */
  foreignRequests: string[]
  /** One entry for each call whose answer has not come yet. */
  callsUnderWay: Set<object>
  /** Ends the app, and fails when `errors` or `foreignRequests` holds anything. Tests need not call it. */
  close(): Promise<void>
}

export type BegunApp = Awaited<ReturnType<typeof beginApp>>

const openApps = new Set<OpenApp>()

/** The part that all harnesses share. `onClose` registers what must end with the app. */
export async function beginApp(options: StartOptions, webRoot?: string) {
  const gateway = options.gateway ?? (await startGateway({ ...options.gatewayOptions, webRoot }))
  const releases: (() => unknown)[] = options.gateway ? [] : [() => gateway.close()]

  const app: OpenApp = {
    gateway,
    errors: [],
    foreignRequests: [],
    callsUnderWay: new Set(),
    async close() {
      if (!openApps.delete(app)) return
      const problems = [...app.errors, ...app.foreignRequests.map(url => `Request to a foreign host: ${url}`)]
      for (const release of releases.reverse()) await release()
      if (problems.length > 0) throw new Error(`The app misbehaved:\n${problems.join('\n')}`)
    },
  }
  openApps.add(app)
  return { app, onClose: (release: () => unknown) => void releases.push(release) }
}

export async function closeOpenApps() {
  const outcomes = await Promise.allSettled([...openApps].map(app => app.close()))
  for (const outcome of outcomes) {
    if (outcome.status === 'rejected') throw outcome.reason
  }
}
