import { withDateDashes } from '@/features/research/results/format/researchTime'
import type { DailyReturnPoint } from './performanceRecord'

export interface NavSeries {
  dates: string[]
  /** The value of one yuan put in before the first day. */
  nav: number[]
  /** 0 or negative. */
  drawdown: number[]
  /** The days drawn flat because their return was beyond belief. */
  skipped: number
}

export function compoundNavSeries(daily: readonly DailyReturnPoint[]): NavSeries {
  const series: NavSeries = { dates: [], nav: [], drawdown: [], skipped: 0 }
  let nav = 1
  let peak = 1
  for (const { date, ret } of daily) {
    if (Math.abs(ret ?? 0) > 1) series.skipped++
    else nav *= 1 + (ret ?? 0)
    peak = Math.max(peak, nav)
    series.dates.push(withDateDashes(date))
    series.nav.push(nav)
    series.drawdown.push(nav / peak - 1)
  }
  return series
}
