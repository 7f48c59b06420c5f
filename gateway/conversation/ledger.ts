import { Ledger as RequestLedger } from '../core/ledger'
import type { Effect } from './controls'

/** Also lists what the requests really did, so that a test can tell that nothing happened twice. */
export class Ledger extends RequestLedger {
  readonly effects: Effect[] = []
}
