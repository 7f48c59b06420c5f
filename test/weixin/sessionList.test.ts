/*
 * Works on the conversation list in the drawer: opening, starting, searching, renaming and
 * unpinning. Rows are looked up anew after each change, because the list is redrawn and an element
 * found earlier may then stand for another conversation. The gateway's request log confirms how
 * often the list was loaded and how often a conversation was changed.
 */
import { expect, it } from 'vitest'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openWeixin } from '@test/harness/weixin'

it('opens a conversation from the drawer, and starts a new one', async () => {
  const mp = await openWeixin({ route: MAIN_ROUTE, signedIn: true })
  const currentRows = () => mp.findAll('.session-row__main').filter(row => mp.attribute(row, 'aria-current') === 'page')

  await mp.tapLabel('打开导航')
  await mp.tapLabel('今日盘面')
  await mp.waitFor('the open conversation', () => currentRows().length > 0)
  expect(currentRows().map(row => row.textContent?.trim())).toEqual(['今日盘面'])
  expect(mp.gateway.requests('GET sessions')).toHaveLength(1)

  await mp.tapLabel('打开导航')
  await mp.tapText('新增会话')
  await mp.waitFor('a new conversation', () => currentRows().length === 0)
})

it('searches, and renames from the menu of a long press', async () => {
  const mp = await openWeixin({ route: MAIN_ROUTE, signedIn: true })
  await mp.tapLabel('打开导航')
  await mp.tapLabel('打开会话搜索')
  await mp.type(await mp.findByLabel('搜索会话'), '今日盘面')
  await mp.waitFor('one match', () => mp.findAll('.session-row').length === 1)

  // No touchend follows, so the finger stays down and the press becomes a long one.
  await mp.fire('.session-row', 'touchstart', { x: 40, y: 200 })
  await mp.tapText('重命名')
  await mp.type(await mp.findByAttribute('placeholder', '会话名称'), '今日盘面复盘')
  await mp.tapText('确定')
  await mp.findByLabel('今日盘面复盘')
})

it('unpins one conversation by a double tap, though the next has moved under the finger', async () => {
  const mp = await openWeixin({ route: MAIN_ROUTE, signedIn: true })
  await mp.tapLabel('打开导航')
  // A pin button belongs to a pinned conversation if its label begins with 取消置顶.
  const pins = () =>
    mp.findAll('.session-row__pin').filter(pin => /^取消置顶/.test(String(mp.attribute(pin, 'aria-label'))))
  await mp.waitFor('the list', () => pins().length === 2)
  const place = { clientX: 300, clientY: 200 }

  // Each pair is the time of a touch and the number of pins left after it. The first tap leaves 1
  // of 2. The tap 200 ms later hits the next row at the same place and must change nothing. The
  // one at 2,000 ms is a new tap and unpins the last.
  for (const [time, left] of [
    [1_000, 1],
    [1_200, 1],
    [2_000, 0],
  ]) {
    const [pin] = pins()
    await mp.fire(pin, 'touchstart', {}, [place], time)
    await mp.fire(pin, 'tap', { x: 300, y: 200 }, [place], time + 50)
    await mp.waitFor('the new list', () => pins().length === left)
  }
  // Three taps, but only two changes may reach the gateway.
  expect(mp.gateway.requests('PATCH sessions/:id')).toHaveLength(2)
})
