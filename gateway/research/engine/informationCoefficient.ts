/** How well a factor's values foretell the returns that follow them. */
import { tradingDays } from '../../prices/calendar'
import { correlation, deviation, mean, ratio, round, runningSum } from '../../core/statistics'

const MAX_LAG = 10
const BIN_COUNT = 20

/** From one rebalancing to the next. The lists are in the order of the pool. */
export interface Period {
  /**
   * Start and end are indexes into the trading calendar, not dates. Place i in all four lists
   * means the same member, so the lists must have equal lengths.
   */
  start: number
  end: number
  values: number[]
  returns: number[]
  valueRanks: number[]
  returnRanks: number[]
}

interface Series {
  name: string
  data: number[]
  yAxisIndex?: number
}

export function chartOf(labels: (string | number)[], series: Series[]) {
  return { x: [{ data: labels }], y: series.map(line => ({ ...line, data: line.data.map(value => round(value)) })) }
}

/** With a lag, against the returns of so many periods later. */
function coefficients(periods: Period[], isRanked: boolean, lag = 0): number[] {
  // The slice pairs each period with the one `lag` places later: with a lag of 2, the values of
  // period 0 meet the returns of period 2. The result is shorter than the periods by the lag.
  // Correlating ranks instead of values keeps a few extreme members from deciding the result.
  return periods.slice(lag).map((later, index) => {
    const period = periods[index]
    return isRanked ? correlation(period.valueRanks, later.returnRanks) : correlation(period.values, later.returns)
  })
}

export function icStatistics(periods: Period[]) {
  const ics = coefficients(periods, false)
  const stability = ratio(mean(ics), deviation(ics))
  // A mean of 0.03 with a deviation of 0.1 gives a stability of 0.3; over 25 periods t is 0.3 * 5
  // = 1.5, and the p-value below comes to about 0.13. At a t of 0 it is 1.
  const t = stability * Math.sqrt(ics.length)
  return {
    IC_mean: round(mean(ics), 4),
    rank_ic_mean: round(mean(coefficients(periods, true))),
    IC_std: round(deviation(ics), 4),
    IC_IR: round(stability, 4),
    'P(IC<-0.02)': round(mean(ics.map(ic => Number(ic < -0.02))), 4),
    'P(IC>0.02)': round(mean(ics.map(ic => Number(ic > 0.02))), 4),
    t_stat: round(t, 4),
    // A close fit to the two tails of the bell curve.
    p_value: round(Math.exp(-0.717 * Math.abs(t) - 0.416 * t * t), 4),
  }
}

function densityChart(ics: number[]) {
  const low = Math.min(...ics)
  // If all coefficients are equal the range is 0, and the fallback width avoids dividing by it.
  const width = (Math.max(...ics) - low) / BIN_COUNT || 0.01
  const centres = Array.from({ length: BIN_COUNT }, (_, bin) => low + (bin + 0.5) * width)
  // The highest coefficient lands exactly on the upper edge, which would be bin 20, so it is moved
  // into the last one, 19.
  const bins = ics.map(ic => Math.min(BIN_COUNT - 1, Math.floor((ic - low) / width)))
  const [centre, spread] = [mean(ics), deviation(ics)]
  // The normal density with the same mean and deviation. The bars are shares divided by the bin
  // width, so both lines are on one scale: with a width of 0.02, a bin holding 10% of the
  // coefficients stands at 5.
  const bell = (x: number) => ratio(Math.exp(-0.5 * ratio(x - centre, spread) ** 2), spread * Math.sqrt(2 * Math.PI))
  return chartOf(
    centres.map(x => round(x, 3)),
    [
      {
        name: 'factor.series.density',
        data: centres.map((_, bin) => mean(bins.map(held => Number(held === bin))) / width),
      },
      { name: 'factor.series.density', data: centres.map(bell) },
    ],
  )
}

function chartsOfOneKind(periods: Period[], prefix: '' | 'rank_') {
  const ics = coefficients(periods, prefix !== '')
  // Lags are shown from 1, but the decay chart passes `lag - 1`: its first point sets the values
  // against the returns that follow them directly. The autocorrelation uses the lag as it is.
  const lags = Array.from({ length: Math.min(MAX_LAG, periods.length) }, (_, index) => index + 1)
  // The usual 95% band around no autocorrelation, which narrows as periods are added: 49 of them
  // give 1.96 / 7 = 0.28.
  const bound = 1.96 / Math.sqrt(ics.length)
  const calendar = tradingDays()
  return {
    [`${prefix}ic_decay_chart`]: chartOf(lags, [
      { name: 'factor.axis.ic_value', data: lags.map(lag => mean(coefficients(periods, prefix !== '', lag - 1))) },
    ]),
    [`${prefix}ic_den_chart`]: densityChart(ics),
    [`${prefix}ic_seq_chart`]: chartOf(
      periods.map(period => calendar[period.start]),
      [
        { name: `factor.series.${prefix}ic`, data: ics },
        { name: `factor.series.cumulative_${prefix}ic`, data: runningSum(ics), yAxisIndex: 1 },
      ],
    ),
    [`${prefix}ic_self_correlation_chart`]: chartOf(lags, [
      { name: 'factor.axis.autocorrelation', data: lags.map(lag => correlation(ics.slice(lag), ics.slice(0, -lag))) },
      { name: 'factor.series.lower_confidence', data: lags.map(() => -bound) },
      { name: 'factor.series.upper_confidence', data: lags.map(() => bound) },
    ]),
  }
}

export function icCharts(periods: Period[]) {
  // The prefix keeps the keys of the two kinds apart, so neither set overwrites the other.
  return { ...chartsOfOneKind(periods, ''), ...chartsOfOneKind(periods, 'rank_') }
}
