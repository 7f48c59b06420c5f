/*
 * Opens the app at addresses that name a section, a strategy, a factor or a part of one, and waits
 * until the named thing is on screen. The query is joined to that of a conversation with tabs of
 * its own, which must give way to it. Where an address names the market, a factor and a strategy
 * together, the strategy is expected. The last test changes the address of a running page instead.
 */
import { SampleFactors, SampleResearch, SampleStrategies } from '@gateway/research/samples'
import { openMainPage, ROTATION_SESSION, titled, TUNING } from '@test/support/mainPage'
import { it } from 'vitest'

const { reversal, lowVolatility } = SampleFactors
const { rotation, movingAverage, futures } = SampleStrategies
const { factor_version, factor_tuning, strategy_tuning } = SampleResearch

const heading = (name: string) => `role=heading[name="${name}"]`

// Each comes with a conversation whose own tabs ask for another strategy, or for a run of the same.
it.each([
  ['section=files', [heading('工作区')]],
  ['section=schedules', [heading('工作日盘前简报')]],
  ['section=profile', [heading('算力消耗记录')]],
  ['section=trading&account_id=sim_fut1', [heading('螺纹钢趋势仿真')]],
  ['section=market&market=etf&symbol=510500.SH', ['role=button[name="返回标的列表"]', 'text=中证500ETF']],
  [`strategy_id=${futures.id}`, [titled(futures.title)]],
  [`strategy_id=${movingAverage.id}&tuning_id=${strategy_tuning.id}`, [titled(movingAverage.title), TUNING]],
  [`factor_id=${lowVolatility.id}&tuning_id=${factor_tuning.id}`, [titled(lowVolatility.title), TUNING]],
  [`factor_id=${reversal.id}&version_id=${factor_version.id}`, ['text=版本冻结快照 · 行业中性']],
  [`section=market&factor_id=${reversal.id}&strategy_id=${rotation.id}`, [titled(rotation.title)]],
])('shows what ?%s names', async (query, signs) => {
  const { page } = await openMainPage(`${ROTATION_SESSION}&${query}`, { viewport: 'phone' })
  // An element that is mounted but hidden does not count as a sign.
  for (const sign of signs) await page.locator(sign).filter({ visible: true }).first().waitFor()
})

it('goes before the tab that the user left open at their last visit', async () => {
  const { page, press } = await openMainPage(ROTATION_SESSION)
  await press('打开工作区')
  await page.locator(titled(rotation.title)).waitFor()

  // A new hash does not load the document again, so the link arrives while the tab of the other
  // strategy is open.
  await page.evaluate(id => (location.hash = `#/pages-sub/next/index?strategy_id=${id}`), futures.id)
  await page.locator(titled(futures.title)).waitFor()
})
