/** What a report says about a run, line by line. A section without data is left out. */
import type { ResearchAssetKind, ResearchRun } from '@/services/api/records/research'
import { NO_VALUE } from '@/utils/text'
import { isNonBlankText, isRecord, objectOrEmpty, ownValue } from '@/utils/values'
import { groupReturnRows, latestFactorValueRows } from '../../results/factor/factorTables'
import { fieldLabel } from '../../results/format/labels'
import { isFilled, valueText } from '../../results/format/looseValues'
import { researchMetricCards } from '../../results/metricCards'
import { formatFixedPercent } from '../../results/format/numberText'
import { formatResearchValue } from '../../results/format/researchValue'
import { runMetric } from '../../results/runMetrics'

/**
 * A status missing here is printed as it came.
 */
const StatusLabels: Record<string, string> = {
  succeeded: '成功',
  failed: '失败',
  cancelled: '已取消',
  running: '运行中',
  queued: '排队中',
}
/**
 * These fields stand on the run itself, beside its `billing` record.
 */
const BillingLabels = { billing_status: '结算状态', charged_credits: '已扣算力', refunded_credits: '已退算力' }
/**
 * A share, so 1%: below it the report warns that the Sharpe ratio is sensitive.
 */
const LOW_VOLATILITY = 0.01

const fieldLine = ([key, value]: [string, unknown]) => `${fieldLabel(key)}：${formatResearchValue(value, key)}`
/**
 * Drops the heading along with the lines, so that no heading stands over nothing.
 */
const section = (heading: string, lines: string[]) => (lines.length > 0 ? [heading, ...lines] : [])

/**
 * How `memberLines` words names and values. Amounts are formatted for reading, settings keep their
 * exact value, and the user's own parameters keep their names too.
 */
interface Wording {
  name(key: string): string
  value(value: unknown, key: string): string
}

const Amounts: Wording = { name: fieldLabel, value: formatResearchValue }
/** Exactly as they were set: rounded, a commission would be another one. */
const Settings: Wording = { name: fieldLabel, value: value => (isFilled(value) ? valueText(value) : NO_VALUE) }
/** Named by the user, so a "volatility" need not be that of the result. */
const OwnParameters: Wording = { ...Settings, name: key => key }

/**
 * Flattens nested records by carrying the path along as a prefix: `{ backtest: { slippage: 0.00002
 * } }` becomes the single line "回测参数 · 滑点：0.00002".
 */
function memberLines(record: unknown, wording: Wording, prefix = ''): string[] {
  return Object.entries(objectOrEmpty(record)).flatMap(([key, value]) => {
    const name = prefix + wording.name(key)
    return isRecord(value) ? memberLines(value, wording, `${name} · `) : `${name}：${wording.value(value, key)}`
  })
}

/**
 * The start falls back to the time of creation when the run has no start time.
 */
function identityLines({ id, status = NO_VALUE, started_at, created_at, finished_at }: ResearchRun): string[] {
  return [
    `运行编号：${id}`,
    `状态：${ownValue(StatusLabels, status) ?? status}   开始：${started_at || created_at || NO_VALUE}`,
    `完成：${finished_at || NO_VALUE}`,
  ]
}

function ratioNotes(run: ResearchRun): string[] {
  const threshold = runMetric(run, 'risk_free_rate')
  const hasSharpe = runMetric(run, 'sharpe', ['sharpe_ratio']) !== null
  // A missing volatility counts as 0, which the test for a positive value below rejects, so no
  // note is made about it.
  const volatility = runMetric(run, 'volatility', ['annualized_volatility']) ?? 0
  const notes: string[] = []
  // Compared with null because a threshold of 0 is a real setting and still gets its note.
  if (threshold !== null) {
    notes.push(`本次回测采用 ${formatFixedPercent(threshold)} 的年化收益门槛，夏普和索提诺比率按本次保存的门槛计算。`)
  }
  if (hasSharpe && volatility > 0 && volatility < LOW_VOLATILITY) {
    notes.push(`本次年化波动率为 ${formatFixedPercent(volatility)}，夏普比率对收益变化较敏感。`)
  }
  return notes
}

function frozenInputLines(run: ResearchRun): string[] {
  const sourceParameters = run.strategy_parameters || run.factor_parameters
  // Splits at both kinds of line ending, as a carriage return left over would end up in the
  // printed text. Blank code gives no lines, and the source section disappears.
  const sourceLines = isNonBlankText(run.code) ? run.code.split(/\r?\n/) : []
  const numberedLines = sourceLines.map((line, index) => `${index + 1}  ${line}`)
  // `??` takes `params` even when it is an empty object; `parameters` serves only if it is null or
  // undefined.
  return [
    '运行参数（冻结快照）',
    ...memberLines(run.params ?? run.parameters, Settings),
    ...(sourceParameters ? ['源码运行参数（冻结值）', ...memberLines(sourceParameters, OwnParameters)] : []),
    ...(run.factor_binding
      ? ['因子绑定快照', ...memberLines(run.factor_version_snapshot ?? run.factor_binding, Settings)]
      : []),
    ...section('本次运行源码', numberedLines),
  ]
}

/**
 * Fields are kept by `isFilled` and not by truthiness, so 0 charged credits are still printed.
 */
function billingLines(run: ResearchRun): string[] {
  const settled = Object.entries(BillingLabels)
    .filter(([key]) => isFilled(run[key]))
    .map(([key, label]) => `${label}：${valueText(run[key])}`)
  return ['费用与结算', ...memberLines(run.billing, Amounts), ...settled]
}

/**
 * A group gets one line for each field, while a latest factor value gets its whole row on one
 * line, joined by dots.
 */
function factorTableLines({ group_return_summary, last_date_top_factor, market }: ResearchRun): string[] {
  const groups = groupReturnRows(group_return_summary, market).flatMap(row => Object.entries(row).map(fieldLine))
  const latest = latestFactorValueRows(last_date_top_factor, market).map(row =>
    Object.entries(row).map(fieldLine).join(' · '),
  )
  return [...section('分组收益', groups), ...section('最新因子值', latest)]
}

/**
 * The order here is the order in the report, and the export test matches against it. The factor
 * tables are asked for with either kind and vanish when empty. An error shows its message if it
 * has one, otherwise the error as a whole.
 */
export function reportLines(kind: ResearchAssetKind, run: ResearchRun): string[] {
  return [
    ...identityLines(run),
    '核心指标',
    ...researchMetricCards(kind, run).map(({ label, value }) => `${label}：${value}`),
    ...(kind === 'strategy' ? ratioNotes(run) : []),
    ...frozenInputLines(run),
    ...(run.error ? [`错误：${valueText(objectOrEmpty(run.error).message || run.error)}`] : []),
    ...billingLines(run),
    ...factorTableLines(run),
  ]
}
