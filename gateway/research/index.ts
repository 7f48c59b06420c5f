/** Factors and strategies, with their runs, versions and tunings. All results come from `../prices`. */
import { Ledger } from '../core/ledger'
import type { Routes } from '../core/routes'
import type { Realtime } from '../realtime'
import type { Area, BillListener } from './area'
import { Markets, serveAssets } from './assets/assetRoutes'
import { createControls, type ResearchControls } from './controls'
import { Jobs } from './jobs'
import { KindWords } from './kinds'
import { serveResults } from './runs/resultRoutes'
import { serveRuns, serveSnapshots } from './runs/runRoutes'
import { serveSharePage, serveShares } from './runs/shareRoutes'
import { seedLibrary, seedNamedSamples } from './seed/seed'
import { ResearchState } from './state'
import { serveStreams } from './streams'
import { serveTunings } from './tunings/tuningRoutes'
import { serveBindableVersions, serveVersions } from './versions'

export type { ResearchControls }

/** A step of a run lasts as long as this many events of the agent. */
const AGENT_BEATS_PER_STEP = 5

interface ResearchSetup {
  routes: Routes
  realtime: Realtime
  /**
   * Multiplied by AGENT_BEATS_PER_STEP to pace the jobs, so a pace of 40 ms gives a job one step
   * every 200 ms.
   */
  agentPaceMs: number
  sampleData: boolean
}

export function createResearch({ routes, realtime, agentPaceMs, sampleData }: ResearchSetup): ResearchControls {
  const state = new ResearchState()
  const billListeners: BillListener[] = []
  const area: Area = {
    routes,
    state,
    ledger: new Ledger(routes),
    jobs: new Jobs(agentPaceMs * AGENT_BEATS_PER_STEP),
    // The array is read at each charge and not copied here, so a listener put into it after this
    // object is built still hears of later bills. createControls must therefore be given this same
    // array.
    charge: (...bill) => billListeners.forEach(listener => listener(...bill)),
  }

  routes.addPublic('GET', 'capabilities', () => ({ markets: Markets, default_market: 'stock' }))
  // Each group of routes is registered once per kind, with that kind's words. An entry added to
  // KindWords is served by all five without a change here.
  for (const words of Object.values(KindWords)) {
    serveAssets(area, words)
    serveRuns(area, words)
    serveShares(area, words)
    serveVersions(area, words)
    serveTunings(area, words)
  }
  serveResults(area)
  serveSharePage(area)
  serveSnapshots(area)
  serveBindableVersions(area)
  serveStreams(realtime, state)

  // The named samples are stored with or without sampleData; the flag decides only about the
  // library.
  seedNamedSamples(state)
  if (sampleData) seedLibrary(state)
  return createControls(area, billListeners)
}
