/** Addresses of research assets, such as mirt://factor/<24 hexadecimal digits>. */
import type { AssetKind, AssetReference } from '@/services/api/records/references'
import { ownValue } from '@/utils/values'

/** The kind as written in an address, and the asset kind it stands for. */
export const ResourceUriKinds: Readonly<Record<string, AssetKind>> = {
  factor: 'factor',
  'factor-analysis': 'factor_analysis',
  'factor-tuning': 'factor_tuning',
  'factor-version': 'factor_version',
  strategy: 'strategy',
  'strategy-backtest': 'strategy_backtest',
  'strategy-tuning': 'strategy_tuning',
}

/** The title of an asset that has none. */
export const AssetKindLabels: Readonly<Record<string, string>> = {
  factor: '因子',
  factor_analysis: '因子分析',
  factor_tuning: '因子调优',
  factor_version: '因子版本',
  strategy: '策略',
  strategy_backtest: '策略回测',
  strategy_tuning: '策略调优',
}

const ResourceUri = /^mirt:\/\/([a-z]+(?:[-_][a-z]+)*)([/-])([0-9a-f]{24})$/i
const BacktestLabel = /(?:回[测測](?:结果|結果)?|\bbacktest(?:\s+results?)?)$/i

/** The agent sometimes joins kind and id with "-". After a one-word kind that is ambiguous, unless the label tells. */
function assetKindOf(writtenKind: string, separator: string, label: string): AssetKind | undefined {
  if (separator === '/' || writtenKind.includes('-')) return ownValue(ResourceUriKinds, writtenKind)
  return writtenKind === 'strategy' && BacktestLabel.test(label.trim()) ? 'strategy_backtest' : undefined
}

export function parseResourceUri(address: string, label = ''): AssetReference | undefined {
  const match = ResourceUri.exec(address)
  if (!match) return undefined

  const [, writtenKind, separator, id] = match
  const kind = assetKindOf(writtenKind.toLowerCase().replace(/_/g, '-'), separator, label)
  return kind && { kind, id: id.toLowerCase(), title: label || AssetKindLabels[kind] }
}
