/*
 * Checks what counts as chart data, and that the set of factor charts keeps its length, order and
 * titles whether it is built at once or deferred. The report's list of nested charts is covered
 * too.
 */
import { expect, it } from 'vitest'
import { chartHasData } from '../../charts/chartHasData'
import { factorChartSet } from './factorChartSet'
import { factorReportCharts } from './reportCharts'

const chart = { x: [{ data: ['2024-01-02'] }], y: [{ name: 'group_1', data: [0.1] }] }

// A dataset counts even when it is empty, while null, true, blank text and 'NaN' are no figures.
it.each([
  [{ series: { data: [{ value: '1' }] } }, true],
  [{ dataset: {} }, true],
  [{ series: [{ data: [[1, null], true, ' ', 'NaN'] }] }, false],
  [null, false],
])('finds data in %j: %s', (option, hasData) => {
  expect(chartHasData(option)).toBe(hasData)
})

it.each([true, false])('always lists ten charts, with defer = %s', defer => {
  const run = { status: 'failed', return_chart: { option: chart }, ic_charts: { ic_den_chart: chart, ic_seq_chart: 4 } }
  const { show, main, secondary, excess } = factorChartSet(run, { defer })
  expect(show).toBe(true)
  // One digit for each chart in screen order. The ones are the main chart and `ic_den_chart`, the
  // second IC chart; the 4 sent for `ic_seq_chart` leaves an empty chart.
  expect([main, ...secondary, excess].map(({ option }) => Number(chartHasData(option))).join('')).toBe('1010000000')
  expect([secondary[2].key, secondary[1].kind, excess.key]).toEqual(['IC 序列', 'histogram', '分组超额收益'])
})

it('shows no empty charts for a run that has failed', () => {
  expect(['failed', 'running', 'succeeded'].map(status => factorChartSet({ status }).show)).toEqual([false, true, true])
})

it('lists nested charts for the report with the names of the screen', () => {
  expect(factorReportCharts({ note: 'x', own_chart: { option: chart } })).toMatchObject([
    { title: 'own_chart', dates: ['2024-01-02'], series: [{ name: '第 1 组', type: 'line', data: [0.1] }] },
  ])
})
