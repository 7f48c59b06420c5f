/*
 * Reads one figure of a tuning candidate and writes it as text. The reader picks its sources by
 * key and asset kind and yields a number or null; the writer scales percent metrics by 100 and
 * then chooses the decimals. Ratios stay fractions until they are written, so the thresholds for
 * tiny values apply to the unscaled number.
 */
import type { ResearchAssetKind } from '@/services/api/records/research'
import { groupThousands, NO_VALUE } from '@/utils/text'
import { objectOrEmpty, ownValue, toNumberOrNull } from '@/utils/values'
import { firstPresent, ratioOrNull } from '../format/looseValues'
import { roundedMagnitude, withoutTrailingZeros } from '../format/numberText'
import { firstNumber } from '../runMetrics'

const Aliases: Record<string, string> = {
  total_return: 'return',
  max_drawdown: 'maximum_drawdown',
  sharpe: 'sharpe_ratio',
}

const PercentKeys = ['total_return', 'max_drawdown']
/** These keep their trailing zeros, so that a column of them lines up. */
const FixedFactorDecimals: Record<string, number> = { rank_ic_mean: 4, ic_ir: 4, total_return: 2, max_drawdown: 2 }
/** Candidates that hardly trade differ only in far decimals. */
const TINY_RATIO = 0.0001
const NEGLIGIBLE_RATIO = 0.000000005

export function candidateMetric(value: unknown, key: string, kind: ResearchAssetKind): number | null {
  const candidate = objectOrEmpty(value)
  const metrics = objectOrEmpty(candidate.metrics)
  // The candidate's own preview wins over the one inside its metrics unless it is null or
  // undefined.
  const preview = objectOrEmpty(candidate.performance_preview ?? metrics.performance_preview)

  switch (key) {
    case 'rank_ic_mean':
      return firstNumber([metrics.rank_ic_mean, candidate.score, metrics.rank_ic])
    case 'ic_ir':
      return firstNumber([metrics.ic_ir, metrics.icir, preview.ic_ir, preview.icir])
    case 'valid_sample_count':
      return firstNumber([metrics.valid_sample_count, metrics.valid_samples, metrics.sample_count])
    case 'objective_value':
      return toNumberOrNull(candidate.objective_value)
  }

  if (kind === 'factor' && (key === 'total_return' || key === 'sharpe'))
    return firstNumber([preview[key], metrics[key]])
  if (kind === 'factor' && key === 'max_drawdown') {
    const summary = objectOrEmpty(candidate.group_return_summary)
    // Each source is converted before one is chosen, so an unusable text gives way to the next:
    // 'x' followed by '-50% ' yields -0.5.
    return firstNumber([preview.max_drawdown, metrics.max_drawdown, summary.maxDrawdown].map(ratioOrNull))
  }
  const names = [key, ownValue(Aliases, key) ?? key]
  // Here the first present value decides before conversion. An unusable text in the preview
  // therefore gives null, even when metrics holds a good number.
  return toNumberOrNull(firstPresent(preview, names) ?? firstPresent(metrics, names))
}

function signedText(number: number, decimals: number): string {
  return (number < 0 ? '-' : '') + roundedMagnitude(number, decimals)
}

function shortText(number: number, decimals: number): string {
  // Rounding can leave a bare minus zero: -0.001 at two decimals becomes "-0.00", then "-0", and
  // finally "0".
  return withoutTrailingZeros(signedText(number, decimals)).replace(/^-0$/, '0')
}

function numeralOf(kind: ResearchAssetKind, key: string, value: number, shown: number): string {
  if (kind === 'factor') {
    const decimals = ownValue(FixedFactorDecimals, key)
    return decimals === undefined ? shortText(shown, 8) : signedText(shown, decimals)
  }
  // At two decimals a ratio of 0.00005 would lose its value, so it gets six and reads 0.005%.
  // Below 0.000000005 the percentage is under half of the sixth decimal and would round to zero
  // anyway.
  if (!PercentKeys.includes(key) || Math.abs(value) >= TINY_RATIO) return shortText(shown, 2)
  return Math.abs(value) < NEGLIGIBLE_RATIO ? '0' : shortText(shown, 6)
}

export function formatCandidateMetric(kind: ResearchAssetKind, key: string, value: number | null): string {
  if (value === null) return NO_VALUE
  const isPercent = PercentKeys.includes(key)
  const shown = isPercent ? value * 100 : value
  // Checked after scaling, since multiplying by 100 can itself overflow.
  if (!Number.isFinite(shown)) return NO_VALUE
  const numeral = numeralOf(kind, key, value, shown)
  return isPercent ? `${numeral}%` : groupThousands(numeral)
}
