/*
 * Checks that the second tap of a double tap does nothing, whether it lands on the same button, on
 * a page just opened or on what lay under a closed drawer. The tests pass explicit event times to
 * mp.fire, because the distance between taps must be judged by when the finger made them and not
 * by when they were handled.
 */
import { SampleStrategies } from '@gateway/research/samples'
import { MAIN_ROUTE } from '@test/harness/builds'
import { SAMPLE_ACCOUNT } from '@test/harness/session'
import { openWeixin } from '@test/harness/weixin'
import { readingTime } from '@test/support/readingTime'
import { expect, it } from 'vitest'

it.each([
  ['运行回测', `strategies&strategy_id=${SampleStrategies.movingAverage.id}`, 'POST strategies/:id/backtests'],
  ['立即运行', 'schedules', 'POST schedules/:id/runs'],
  ['暂停', 'schedules', 'PATCH schedules/:id'],
] as const)('%s: a double tap is heard once, also when a busy phone handles it late', async (name, section, call) => {
  const mp = await openWeixin({ route: `${MAIN_ROUTE}?section=${section}`, signedIn: true })
  mp.gateway.research.pause()
  await mp.waitForText(name)
  const button = mp.findAll('.app-button').find(element => element.textContent?.trim() === name)!

  // When the finger made them. Each is handled half a second after the one before at least.
  for (const time of [1_000, 1_200, 2_000]) {
    // A disabled button ignores taps, so firing early would lose one for the wrong reason.
    await mp.waitFor('the button', () => !mp.attribute(button, 'aria-disabled'))
    await mp.fire(button, 'tap', {}, [], time)
    await readingTime()
  }
  // Of the three taps, the one at 1,200 follows the first by 200 ms and is dropped; the one at
  // 2,000 comes 800 ms later and counts.
  await expect.poll(() => mp.gateway.requests(call).length).toBe(2)
})

it('takes the next taps on the pages that a double tap has led to, whose clocks begin anew', async () => {
  const mp = await openWeixin({ route: MAIN_ROUTE })
  const tapAt = async (target: Parameters<typeof mp.fire>[0], time: number, isReported = true) => {
    const place = { x: 200, y: 500 }
    const touches = [{ clientX: place.x, clientY: place.y }]
    // With isReported false the page gets a tap without the touchstart before it, and must still
    // hear it.
    if (isReported) await mp.fire(target, 'touchstart', {}, touches, time)
    await mp.fire(target, 'tap', place, touches, time + 50)
  }
  const buttonWith = async (text: string) => {
    await mp.waitForText(text)
    return mp.findAll('.app-button').find(element => element.textContent?.trim() === text)!
  }
  const link = await buttonWith('前往登录')
  await tapAt(link, 5_000)
  await tapAt(link, 5_200)

  await tapAt(await mp.findByLabel('显示密码'), 6_000, false)
  await mp.findByLabel('隐藏密码')
  await mp.type(await mp.findByAttribute('placeholder', '请输入您的手机号码'), SAMPLE_ACCOUNT.phone)
  await mp.type(await mp.findByAttribute('placeholder', '请输入您的密码'), SAMPLE_ACCOUNT.password)
  await tapAt(await buttonWith('登录'), 9_000, false)

  await mp.waitForRoute(MAIN_ROUTE)
  // The time 900 lies before the 9,000 of the last tap, as on a page whose clock has started anew.
  // It must not be taken for the second half of a double tap.
  await tapAt(await mp.findByLabel('打开导航'), 900)
  await mp.waitForText('因子库')
})

it('presses nothing on the landing by the double tap that closes the drawer over it', async () => {
  const mp = await openWeixin({ route: MAIN_ROUTE, signedIn: true })
  const nextCard = await mp.findByLabel('切换到下一张数据查询卡片 (1/3)')
  await mp.tapLabel('打开导航')
  const scrim = await mp.findByLabel('关闭导航遮罩')
  const touches = [{ clientX: 360, clientY: 300 }]
  // All three touches share one point. The first closes the drawer, the second hits the card 200
  // ms later and is dropped, and the third counts, so the card moves on by one, to 2/3.
  for (const [target, time] of [
    [scrim, 5_000],
    [nextCard, 5_200],
    [nextCard, 6_000],
  ] as const) {
    await mp.fire(target, 'touchstart', {}, touches, time)
    await mp.fire(target, 'tap', { x: 360, y: 300 }, touches, time + 50)
  }
  await mp.tapLabel('打开导航')
  await mp.findByLabel('关闭导航遮罩')
  await mp.findByLabel('切换到下一张数据查询卡片 (2/3)')
})
