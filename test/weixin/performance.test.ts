/*
 * Walks through the performance tab of one simulated account: a metric's explanation, a day in the
 * monthly calendar and the second page of daily reports. Expected texts are derived from the
 * gateway's own data, so they follow the samples.
 */
import { SampleAccounts } from '@gateway/simulation/samples'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openWeixin } from '@test/harness/weixin'
import { expect, it } from 'vitest'

it('explains a metric, opens a day of another month and pages the reports', async () => {
  const { id } = SampleAccounts.stocks
  const route = `${MAIN_ROUTE}?section=trading&account_id=${id}`
  const rectangleOf = () => ({ left: 20, top: 100, width: 340, height: 300 })
  const app = await openWeixin({ route, signedIn: true, rectangleOf })
  await app.tapText('绩效分析')

  await app.tapLabel('Profit Factor，查看指标说明')
  await app.waitForText('总盈利金额 ÷ 总亏损金额')
  // The explanation is passed as an HTML string, so a literal less-than sign has to arrive
  // escaped.
  expect(app.attribute(await app.find('.explanation wx-rich-text'), 'nodes')).toContain('<b>数值 &lt;1')
  await app.find('.metric-popover__panel--placed .metric-scale__cursor')
  await app.tapLabel('关闭指标说明')

  const [{ month }] = app.gateway.simulation.read(id, 'performance').monthly!
  await app.tapText(month)
  // A month such as 2024-03 is shown as 2024 年 3 月; Number drops the leading zero.
  await app.waitForText(`${month.slice(0, 4)} 年 ${Number(month.slice(5))} 月`)
  await app.tapLabel('当月最佳')
  await app.waitForText(' · 当月最佳')
  await app.tapText('知道了')

  const [{ tradeDate }] = app.gateway.simulation.read(id, 'reports/daily', { pageNo: '2' }).items
  await app.tap('.performance .pager__next')
  // The pattern turns a date such as 20240315 into 2024-03-15.
  await app.waitForText(`交易日${tradeDate.replace(/(....)(..)/, '$1-$2-')}`)
})
