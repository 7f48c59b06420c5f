/*
 * Assembles the main, IC and excess charts of a factor run into one set with fixed places. A
 * single entry function, deferred or built, is chosen once and used for every chart, so both ways
 * give the same shape. Whether the set is shown at all depends on the run's status first and on
 * the charts' data second.
 */
import { objectOrEmpty } from '@/utils/values'
import { chartHasData } from '../../charts/chartHasData'
import type { ChartOption } from '../../charts/chartOption'
import { factorChartOption, factorChartOptions } from '../../charts/factor/factorOption'
import { deferredFactorChart } from '../../charts/factor/factorSource'
import { chartSeries, IcChartTable } from './factorChartPayload'
import { isPresent } from '../format/looseValues'
import { isActiveRunStatus } from '../runStatus'

interface FactorChartEntry {
  /** The title. */
  key: string
  option: ChartOption
}

/** One record for all empty charts, so that their handles stay the same from call to call. */
const EmptyPayload = { x: [{ data: [] }], y: [] }

/**
 * Unwraps `option` before the handle is made. A payload without a series list is replaced by the
 * shared empty one.
 */
function deferredEntry(value: unknown, key: string, title: string): FactorChartEntry {
  const outer = objectOrEmpty(value)
  const payload = isPresent(outer.option) ? objectOrEmpty(outer.option) : outer
  return { key: title, option: deferredFactorChart(chartSeries(payload) ? payload : EmptyPayload, key) }
}

/**
 * Only the first chart built from the payload is used. If there is none, an empty option holds the
 * place under the given title.
 */
function builtEntry(payload: unknown, key: string, title: string): FactorChartEntry {
  const [first] = factorChartOptions(payload, key)
  return first ?? { key: title, option: factorChartOption({ key, dates: [], series: [] }) }
}

/** The ten charts of an analysis, also those without data. With `defer` each is a handle, built when it is shown. */
export function factorChartSet(value: unknown, { defer = false } = {}) {
  const run = objectOrEmpty(value)
  const returns = objectOrEmpty(run.return_chart)
  const icCharts = objectOrEmpty(run.ic_charts)
  const entry = defer ? deferredEntry : builtEntry

  // `return_chart` may be a chart itself or a record that holds charts by name. Only in the first
  // case may it stand in for the missing inner chart.
  const isChartItself = Boolean(returns.y || returns.series || returns.option)
  const main = entry(returns.return_chart ?? (isChartItself ? returns : null), 'return_chart', '分组累计收益')
  const secondary = IcChartTable.map(([key, title, kind]) => ({ ...entry(icCharts[key], key, title), kind }))
  const excess = entry(returns.excess_chart, 'excess_chart', '分组超额收益')

  const expectsCharts = isActiveRunStatus(run.status) || run.status === 'succeeded'
  const show = expectsCharts || [main, ...secondary, excess].some(({ option }) => chartHasData(option))
  return { show, main, secondary, excess }
}
