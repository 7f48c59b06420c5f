/*
 * Opens research results by a link and works with them: the first test turns a bar chart drawn on
 * a canvas, the second goes from a tuning to a candidate and on to its symbol. Canvas labels are
 * read from the recorded drawing calls, since they are not part of the page text.
 */
import { expect, it } from 'vitest'
import { SampleFactors, SampleStrategies } from '@gateway/research/samples'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openWeixin } from '@test/harness/weixin'

it("paints an analysis's bars and turns them", async () => {
  const route = `${MAIN_ROUTE}?factor_id=${SampleFactors.momentum.id}`
  const rectangleOf = () => ({ left: 16, top: 100, width: 320, height: 240 })
  const mp = await openWeixin({ route, signedIn: true, rectangleOf })
  await mp.tapText('因子分析')
  await mp.waitForText('旋转 40°')
  await expect.poll(() => mp.canvasCalls.some(([name, text]) => name === 'fillText' && text === '01-04')).toBe(true)

  // A drag of 100 px to the right turns the view from 40° to 90°, half a degree for each pixel.
  await mp.fire('.surface-canvas', 'touchstart', {}, [{ x: 100, y: 100 }])
  await mp.fire('.surface-canvas', 'touchmove', {}, [{ x: 200, y: 100 }])
  await mp.waitForText('旋转 90°')
})

it('goes from a tuning to a candidate and its symbol, and sends no results to the view', async () => {
  const route = `${MAIN_ROUTE}?strategy_id=${SampleStrategies.movingAverage.id}`
  const mp = await openWeixin({ route, signedIn: true })
  await mp.tapText('调优历史')
  await mp.waitForText('#1 基线')
  await mp.tap('.cell__open')
  await mp.waitForText('候选运行详情')
  await mp.tap('.grid__link')
  await mp.waitForText('回测区间 2021-01-04 至 2023-12-29')
  await mp.waitForText('成交量')

  // The limit is 32,768 bytes for the largest update of the whole walk.
  expect(Math.max(...mp.updateBytes)).toBeLessThan(32 * 1024)
})
