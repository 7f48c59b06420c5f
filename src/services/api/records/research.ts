/**
 * Factors and strategies with their versions, runs, results and tunings. Ids, texts and lists are put in order at
 * the door. What a run found stays `unknown`: it is too large to walk, arrives by the realtime channels as well,
 * and is read by the result models of the research feature.
 */
import type { UnknownRecord } from '@/utils/values'

export type ResearchAssetKind = 'factor' | 'strategy'

/** Every record keeps the members that are not named here. */
interface Identified extends UnknownRecord {
  /** Empty when the gateway named none. */
  id: string
}

interface Owned extends Identified {
  factor_id?: string
  strategy_id?: string
}

/** The markets that this gateway can compute research for. */
export interface Capabilities {
  markets: string[]
  default_market?: string
}

export interface FactorBinding extends UnknownRecord {
  factor_id: string
  factor_version_id: string
}

export interface Diagnostic {
  message: string
  line?: number
  /** The path of the parameter that it is about. */
  field?: string
}

/** Holds only for the revision that it names. */
export interface ValidationReport {
  /** "valid" or "invalid". */
  status: string
  source_revision?: number
  config_revision?: number
  diagnostics?: Diagnostic[]
}

interface AssetFields extends Identified {
  title: string
  description: string
  /** "stock", "etf" or "future". */
  market: string
  /** "python" or "formula". */
  code_type?: string
  /** "ml" marks a paused machine-learning factor. */
  factor_kind?: string
  deleted_at?: string
  updated_at?: string
  factor_binding?: FactorBinding | null
}

export interface ResearchAsset extends AssetFields {
  /** Only in the replies about the source. */
  code?: string
  read_only?: boolean
  source_revision: number
  config_revision: number
  parameters?: UnknownRecord
  /** The settings as last edited, valid or not. */
  parameters_draft?: UnknownRecord
  validation?: ValidationReport
  parameter_validation?: ValidationReport
  current_version?: { version: number; modified: boolean }
}

/** The reply to a save of the source, which need not repeat the rest of the asset. */
export type SavedSource = Partial<ResearchAsset> & Pick<ResearchAsset, 'source_revision'>

/** Its counts and latest runs are read by `assetPreview`. */
export type ResearchListItem = AssetFields

export interface ResearchListPage {
  items: ResearchListItem[]
  /** By market and under "all", for the search text. Absent when not asked for. */
  counts?: Record<string, number>
  next_cursor: string | null
}

export interface ResearchVersion extends Owned {
  version?: number
  name: string
  description: string
  created_at?: string
  /** In the list of the factor versions that a strategy can bind. */
  factor_title?: string
  market?: string
  code?: string
  code_type?: string
  parameters?: UnknownRecord
  factor_binding?: FactorBinding | null
}

export interface AnalysisSnapshot extends Identified {
  name: string
  run_id?: string
}

/** The `params` of an analysis: the period, and one of the three pools. */
export interface FactorParameters {
  period_start: string
  period_end: string
  group_number: number
  adjustment_cycle: number
  factor_direction: number
  stock_pool?: string
  market_type?: string
  symbols?: string[]
}

/** The `backtest` member of a strategy's parameters. */
export interface BacktestParameters {
  period_start: string
  period_end: string
  /** "1d", or "1M" for minutes. */
  frequency: string
  init_balance: number
  commission_rate: number
  slippage: number
  standard_symbol?: string
  margin_rate?: number
  symbols?: string[]
}

/** An entry of the directory from which a pool is picked. */
export interface ListedInstrument {
  symbol: string
  name: string
  market?: string
}

/** An analysis or a backtest. */
export interface ResearchRun extends Owned {
  title?: string
  description?: string
  market?: string
  status?: string
  execution_phase?: string
  cancel_requested?: boolean
  /** Finished and paid for. */
  terminal?: boolean
  created_at?: string
  started_at?: string
  finished_at?: string
  code?: string
  code_type?: string
  /** `FactorParameters`, as frozen. */
  params?: UnknownRecord
  /** Holds the `BacktestParameters`, as frozen. */
  parameters?: UnknownRecord
  factor_binding?: FactorBinding | null
  tuning_id?: string
  purpose?: string
}

export type ResultField = 'account_summary' | 'symbol_performance' | 'trades' | 'logs'

/** Its rows are read by `resultPageRows`. */
export interface ResultPage extends UnknownRecord {
  run_id?: string
  field?: string
  offset?: number
  total?: number
  has_more?: boolean
  partial?: boolean
  available_from?: number
}

/** Its `points`, `trade_days` and `benchmark` are read by the equity chart. */
export interface EquityChart extends UnknownRecord {
  run_id?: string
  strategy_id?: string
}

export interface SymbolKlines extends UnknownRecord {
  symbol: string
  name: string
  period_start?: string
  period_end?: string
  /** `timestamp`, `open`, `high`, `low`, `close` and `volume`, oldest first. */
  bars: UnknownRecord[]
}

/** Its candidates are read by `tuningCandidates`. */
export interface TuningBatch extends Owned {
  status?: string
  cancel_requested?: boolean
  objective?: string
  best_candidate_id?: string
  created_at?: string
  finished_at?: string
}

export interface TuningCandidate extends UnknownRecord {
  /** Its place in the batch's list; set by the app. */
  _display_index: number
}

export interface ResearchShare {
  /** Empty when the gateway gave none. */
  token: string
  /** What the poster is drawn from. */
  result: UnknownRecord
}
