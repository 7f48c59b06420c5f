import type { BillingEntry } from '../../src/services/api/records/billing'
import type { Ledger } from '../core/ledger'
import type { Routes } from '../core/routes'
import type { Jobs } from './jobs'
import type { ResearchState } from './state'

export type BillListener = (userId: number, bill: BillingEntry, facts?: { totalReturn?: number }) => void

/** What the files of research share. */
export interface Area {
  routes: Routes
  ledger: Ledger
  state: ResearchState
  jobs: Jobs
  charge: BillListener
}
