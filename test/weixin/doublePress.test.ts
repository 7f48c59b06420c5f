import { SampleStrategies } from '@gateway/research/samples'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openWeixin } from '@test/harness/weixin'
import { readingTime } from '@test/support/readingTime'
import { expect, it } from 'vitest'

it.each([
  ['运行回测', `strategies&strategy_id=${SampleStrategies.movingAverage.id}`, 'POST strategies/:id/backtests'],
  ['立即运行', 'schedules', 'POST schedules/:id/runs'],
] as const)('%s: a double tap starts one run, also when a busy phone handles it late', async (name, section, call) => {
  const mp = await openWeixin({ route: `${MAIN_ROUTE}?section=${section}`, signedIn: true })
  mp.gateway.research.pause()
  await mp.waitForText(name)
  const button = mp.findAll('.app-button').find(element => element.textContent?.trim() === name)!

  // When the finger made them. Each is handled half a second after the one before at least.
  for (const time of [1_000, 1_200, 2_000]) {
    await mp.waitFor('the button', () => !mp.attribute(button, 'aria-disabled'))
    await mp.fire(button, 'tap', {}, [], time)
    await readingTime()
  }
  await expect.poll(() => mp.gateway.requests(call).length).toBe(2)
})
