/** What a message can point at, beside its text. */

export interface WorkspaceReference {
  kind: 'file' | 'directory' | 'skill'
  path: string
  name?: string
}

export type AssetKind =
  | 'factor'
  | 'strategy'
  | 'factor_version'
  | 'factor_analysis'
  | 'strategy_backtest'
  | 'factor_tuning'
  | 'strategy_tuning'

export interface AssetReference {
  kind: AssetKind
  id: string
  title?: string
}
