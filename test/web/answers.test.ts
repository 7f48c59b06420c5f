/*
 * Checks how an answer behaves in the browser: its links and pictures, its layout while it grows,
 * and the popup with a turn's costs. `openAnswer` seeds a session with one completed turn and
 * opens its chat. Tests that need a running answer go on in that session with `beginAnswer`, write
 * to it and then finish it. A second "查看运行详情" button tells them that the new turn has ended.
 */
import { end, say, started } from '@gateway/conversation/script'
import { chartBytes } from '@gateway/conversation/scripts/chartImage'
import { MAIN_ROUTE } from '@test/harness/builds'
import { accessibilityViolations, addressOf, openWeb } from '@test/harness/web'
import { longAnswer, stepsOf } from '@test/support/longAnswer'
import { beginAnswer, chatRouteOf } from '@test/support/streamedAnswer'
import { expect, it } from 'vitest'

async function openAnswer(text: string, viewport: 'phone' | 'desktop') {
  const app = await openWeb({ signedIn: true, viewport, gatewayOptions: { sampleData: false } })
  const script = [started(), say(text), end('completed')]
  const sessionId = app.gateway.conversation.seedSession({ turns: [{ text: '看看', script }], ageMs: 600_000 })
  const referrers: (string | undefined)[] = []
  // Answers the context's https requests with one picture, so that links and images work without
  // the outside world. It has to be in place before the chat loads, or the referrers of the first
  // images would be missed.
  await app.context.route(/^https:/, route => {
    if (route.request().resourceType() === 'image') referrers.push(route.request().headers().referer)
    return route.fulfill({ contentType: 'image/png', body: chartBytes })
  })
  // By way of a blank page the next `goto` is a full load, even if the two addresses differ only
  // after a `#`.
  await app.page.goto('about:blank')
  await app.page.goto(addressOf(chatRouteOf(sessionId)))
  await app.page.locator('.next-conversation-markdown').waitFor()
  return { ...app, sessionId, referrers }
}

it('opens links apart from the app, and tells other sites nothing with their pictures', async () => {
  const text =
    '[内网](https://wiki.corp/a?b=1&c=2) [来源](https://www.sse.com.cn/x)\n\n![走势](https://img.sse.com.cn/a.png)'
  const { page, context, referrers, foreignRequests, route } = await openAnswer(text, 'desktop')

  const addresses: string[] = []
  for (const target of [page.getByRole('link', { name: '内网' }), page.getByLabel('打开网页 www.sse.com.cn')]) {
    // The wait starts before the click, otherwise a page that opens quickly could be missed.
    const [opened] = await Promise.all([context.waitForEvent('page'), target.click()])
    await opened.waitForURL(/^https:/)
    expect(await opened.evaluate('window.opener')).toBeNull()
    addresses.push(opened.url())
    await opened.close()
  }
  expect(addresses).toEqual(['https://wiki.corp/a?b=1&c=2', 'https://www.sse.com.cn/x'])
  expect(route()).toBe(MAIN_ROUTE)
  // This also demands at least one image request: with none the set would be empty and not equal
  // to one holding `undefined`.
  expect(new Set(referrers)).toEqual(new Set([undefined]))

  await page.getByRole('button', { name: '走势' }).click()
  await page.getByRole('dialog', { name: '走势' }).waitFor()
  foreignRequests.length = 0
})

it('moves no line of an answer while more of it arrives, nor when it ends', async () => {
  const { page, gateway, sessionId } = await openAnswer('好的', 'phone')
  const answer = beginAnswer(gateway, sessionId)
  // Drops the last paragraph and ends on a blank line: "A\n\nB\n\nC" becomes "A\n\nB\n\n".
  const text = `${longAnswer(2000).replace(/\n\n[^\n]*$/, '')}\n\n`
  /** Where each piece of the last answer lies inside it. */
  const places = () =>
    page.evaluate(() => {
      const root = [...document.querySelectorAll('.next-conversation-markdown')].pop()!
      // Measured from the answer's own corner, so the scrolling of the thread doesn't count. A
      // paragraph at 16, 300 in an answer at 16, 280 gives "P 0 20".
      const origin = root.getBoundingClientRect()
      return [...root.querySelectorAll('h2, p, li, th, td, pre')].map(element => {
        const { left, top } = element.getBoundingClientRect()
        return `${element.tagName} ${Math.round(left - origin.left)} ${Math.round(top - origin.top)}`
      })
    })

  let before: string[] = []
  answer.write('开始\n\n')
  await page.getByText('开始').waitFor()
  for (const step of stepsOf(text, 20)) {
    const shownLength = async () => (await page.locator('.next-conversation-markdown').last().innerText()).length
    const lengthBefore = await shownLength()
    answer.write(step)
    // Without visible growth the places would be compared with themselves.
    await expect.poll(shownLength, { timeout: 30_000 }).toBeGreaterThan(lengthBefore)
    const now = await places()
    // New pieces may only follow the known ones. In the first round `before` is empty, so that
    // round merely records.
    expect(now.slice(0, before.length)).toEqual(before)
    before = now
  }
  answer.finish()
  await page.getByLabel('查看运行详情').nth(1).waitFor()
  expect((await places()).slice(0, before.length)).toEqual(before)
  expect(await accessibilityViolations(page, '.next-conversation-markdown')).toEqual([])
})

it('shows the costs of a turn inside the window, and gives the focus back', async () => {
  const { page } = await openAnswer('好的', 'phone')
  const trigger = page.getByLabel('查看运行详情')
  await trigger.click()
  const popup = page.getByRole('dialog', { name: '运行详情' })
  await popup.getByText('本轮实际算力为零。').waitFor()
  const box = (await popup.boundingBox())!
  // One flag for each edge: left, top, right, bottom. A box at x 8 may be 374 wide, as 8 + 374 =
  // 382.
  expect([box.x >= 8, box.y >= 0, box.x + box.width <= 382, box.y + box.height <= 844]).not.toContain(false)
  expect(await accessibilityViolations(page, '.metrics-popup')).toEqual([])

  await page.keyboard.press('Escape')
  await popup.waitFor({ state: 'detached' })
  expect(await trigger.evaluate(button => button === document.activeElement)).toBe(true)
})

it('closes the costs of an earlier turn when the user scrolls, and not because an answer arrives', async () => {
  const { page, gateway, sessionId } = await openAnswer('好的', 'phone')
  const answer = beginAnswer(gateway, sessionId)
  answer.write('开始')
  await page.getByText('开始').waitFor()
  // Playwright clicks a locator only if it has a single match, so this relies on the running turn
  // having no such button yet.
  await page.getByLabel('查看运行详情').click()
  const popup = page.getByRole('dialog', { name: '运行详情' })
  await popup.getByText('本轮实际算力为零。').waitFor()

  const scroller = page.locator('.thread-scroller')
  const offset = () => scroller.evaluate(view => view.scrollTop)
  answer.write('\n\n段落'.repeat(40))
  // The view follows the arriving text by itself, and the popup must outlast that. More than 200
  // pixels are needed so that the scroll back below can go its full way.
  await expect.poll(offset).toBeGreaterThan(200)
  answer.finish()
  await page.getByLabel('查看运行详情').nth(1).waitFor()
  // `isVisible` doesn't wait, so it is asked only after the new turn has ended.
  expect(await popup.isVisible()).toBe(true)

  await scroller.evaluate(view => view.scrollBy(0, -200))
  await popup.waitFor({ state: 'detached' })
})
