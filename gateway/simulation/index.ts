/** Paper-trading accounts. They trade the strategy versions of `../research` at the prices of `../prices`. */
import type { Routes } from '../core/routes'
import type { ResearchControls } from '../research'
import { SampleStrategies } from '../research/samples'
import { Status } from './account'
import { serveAccounts } from './accountRoutes'
import { createControls, type SimulationControls } from './controls'
import { serveResources } from './resources'
import { SampleAccounts } from './samples'
import { SimulationState } from './state'

const SAMPLE_OWNER = 1001

interface SimulationSetup {
  routes: Routes
  research: ResearchControls
  sampleData: boolean
}

/** Computes nothing: an account's past is traded when it is first read. */
function seedAccounts({ addAccount }: SimulationControls, research: ResearchControls): void {
  // The history runs from newest to oldest, so the last entry is the first version.
  const firstVersionOf = (strategy: { id: string }) => research.historyOf(strategy.id, 'version').at(-1)
  addAccount(SAMPLE_OWNER, {
    ...SampleAccounts.futures,
    versionId: firstVersionOf(SampleStrategies.futures),
    ageDays: 320,
    status: Status.running,
    changedDaysAgo: 0.1,
  })
  // Without a status it ends as stopped: it starts 150 days ago and stops 2 days ago, which leaves
  // 148 days of trading.
  addAccount(SAMPLE_OWNER, {
    ...SampleAccounts.stocks,
    versionId: firstVersionOf(SampleStrategies.busy),
    ageDays: 150,
    changedDaysAgo: 2,
  })
  // With neither a version nor an age it is never set running, only marked abnormal 40 days ago.
  addAccount(SAMPLE_OWNER, { ...SampleAccounts.legacy, status: Status.abnormal, changedDaysAgo: 40 })
}

export function createSimulation({ routes, research, sampleData }: SimulationSetup): SimulationControls {
  // One state is shared by the controls and both sets of routes, so what a test changes shows in
  // the next reply. Seeding goes through the controls and needs the sample strategies to exist in
  // research already.
  const state = new SimulationState()
  const controls = createControls(state, research)
  serveAccounts(routes, state, research)
  serveResources(routes, state)
  if (sampleData) seedAccounts(controls, research)
  return controls
}
