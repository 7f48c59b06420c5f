/*
 * Writes the parameters of a tuning candidate as one text, joined by dots or by line breaks. A
 * strategy lists one whole parameter record, while a factor is flattened into a map and compared
 * with the baseline of its batch.
 */
import type { ResearchAssetKind } from '@/services/api/records/research'
import { objectOrEmpty, ownValue, type UnknownRecord } from '@/utils/values'
import { fieldLabel } from '../format/labels'
import { hasMembers, valueText } from '../format/looseValues'
import { isBaselineCandidate, tuningCandidates } from './tuningCandidates'

const StrategyParameterFields = [
  'strategy_parameters',
  'frozen_strategy_parameters',
  'effective_strategy_parameters',
  'baseline_parameters',
  'parameters',
]

/** Keeps a factor's own parameter apart from an analysis parameter of the same name. */
const OWN_PREFIX = 'FACTOR_PARAMS.'
const ShortLabels: Record<string, string> = {
  group_number: '分组数',
  factor_direction: '方向',
  market_type: '期货类型',
}

function parameterText(value: unknown): string {
  return value === null ? 'null' : valueText(value)
}

function strategyEntries(candidate: UnknownRecord): string[] {
  // The first field with members is used whole; the fields are not merged, so their order is their
  // priority.
  const parameters = StrategyParameterFields.map(field => candidate[field]).find(hasMembers)
  if (!parameters) return [isBaselineCandidate(candidate) ? '默认参数' : '未返回候选参数']
  return Object.entries(parameters).map(([name, value]) => `${name}=${parameterText(value)}`)
}

function flatParameters(candidate: UnknownRecord): Map<string, unknown> {
  const own = Object.entries(objectOrEmpty(candidate.factor_parameters))
  const parameters = new Map(Object.entries(objectOrEmpty(candidate.analysis_parameters)))
  // Set after the analysis parameters, so a factor's own ones come last in the text. The prefix
  // also shields an own period_start from the deletions below.
  for (const [name, value] of own) parameters.set(OWN_PREFIX + name, value)
  parameters.delete('period_start')
  parameters.delete('period_end')
  return parameters
}

function factorEntry([name, value]: [string, unknown]): string {
  if (name.startsWith(OWN_PREFIX)) return `${name.slice(OWN_PREFIX.length)}=${parameterText(value)}`
  const isDirection = name === 'factor_direction' && (value === 1 || value === -1)
  const text = isDirection ? (value === 1 ? '正向' : '反向') : parameterText(value)
  return `${ownValue(ShortLabels, name) ?? fieldLabel(name)}=${text}`
}

function factorEntries(candidate: UnknownRecord, batch: unknown, showsAll: boolean): string[] {
  const candidates = tuningCandidates('factor', batch)
  // Without a flagged baseline the first candidate serves as one. With no candidates at all, the
  // comparison runs against an empty map.
  const baseline = flatParameters(candidates.find(other => other.baseline === true) ?? candidates[0] ?? {})
  const all = [...flatParameters(candidate)]
  // Comparing JSON text matches lists and records by content, though the order of keys in a record
  // counts. A parameter found only in the baseline is not reported.
  const changed = all.filter(([name, value]) => JSON.stringify(value) !== JSON.stringify(baseline.get(name)))
  // A candidate equal to the baseline would otherwise have nothing to show, so it lists
  // everything.
  const shown = showsAll || !changed.length ? all : changed
  return shown.length ? shown.map(factorEntry) : ['运行默认配置']
}

/** On one line a factor's candidate tells only what sets it apart from the baseline. */
export function candidateParameterSummary(
  value: unknown,
  kind: ResearchAssetKind = 'factor',
  batch?: unknown,
  multiLine = false,
): string {
  const candidate = objectOrEmpty(value)
  const entries = kind === 'factor' ? factorEntries(candidate, batch, multiLine) : strategyEntries(candidate)
  return entries.join(multiLine ? '\n' : ' · ')
}
