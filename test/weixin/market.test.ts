/*
 * Follows one price from the simulated market to the page text and the chart's canvas, then hides
 * the app and waits until the broker has no connection left.
 */
import { MAIN_ROUTE } from '@test/harness/builds'
import { openWeixin } from '@test/harness/weixin'
import { it } from 'vitest'

it('shows a tick in the quote and on the chart, and closes the socket when hidden', async () => {
  const mp = await openWeixin({ route: `${MAIN_ROUTE}?section=market`, signedIn: true })
  const { market } = mp.gateway
  await mp.tapText('招商银行')
  await mp.tapText('日K')
  await mp.waitForText('DEA: ')
  // The tick is pushed only once the broker lists this symbol's topic, so it has a subscriber to
  // reach.
  await mp.waitFor('the subscription', () => market.broker.topics().join().endsWith('600036.SH'))

  market.setClock(Date.now())
  market.pushTick('600036.SH', 43.21)
  await mp.waitForText('43.21')
  await mp.waitFor('the price on the canvas', () => mp.canvasCalls.some(([, text]) => text === '43.21'))
  await mp.hide()
  await mp.waitFor('no socket', () => market.broker.connectionCount() === 0)
})
