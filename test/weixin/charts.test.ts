/*
 * Opens the charts page, reads what was written on its canvases through the recorded fillText
 * calls, and touches one to see the tooltip.
 */
import { expect, it } from 'vitest'
import { CHARTS_ROUTE } from '@test/harness/builds'
import { openWeixinKit } from '@test/harness/weixin'

it('draws every kind of chart and answers a touch', async () => {
  const mp = await openWeixinKit({ route: CHARTS_ROUTE })
  const written = () => mp.canvasCalls.filter(([name]) => name === 'fillText').map(([, text]) => text)
  for (const label of ['账户净值/万', '沪深 300', '300万', '2024/01/02', '0.05']) {
    await mp.waitFor(`"${label}" on a canvas`, () => written().includes(label))
  }
  await mp.waitFor('every chart', () => !mp.text().includes('图表加载中'))
  expect(mp.text()).toContain('VOL(5,10,20)')

  await mp.fire('wx-canvas', 'touchstart', {}, [{ x: 52.2, y: 120 }])
  const tooltip = await mp.find('.chart-tooltip wx-rich-text')
  // The escaped tags show that markup inside a name reaches the tooltip as plain text.
  expect(mp.attribute(tooltip, 'nodes')).toMatch(/2024\/01\/02.*¥1,000,000\.00.*&lt;b&gt;中国平安/)
})
