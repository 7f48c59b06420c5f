/*
 * Drives the profile section in a browser: the heatmap, the bills, the notifications and signing
 * out. Each test gets its own app from `openProfile`, which returns once the heatmap's caption
 * stands on the page. From there the tests act through accessible names and wait on locators or
 * polls, since replies and scrolls finish in their own time. Where the screen alone proves too
 * little, they also look at the requests the gateway received or at the browser's storage.
 */
import { MAIN_ROUTE, SIGN_IN_ROUTE } from '@test/harness/builds'
import { accessibilityViolations, openWeb, type WebOptions } from '@test/harness/web'
import { userOf } from '@test/support/webUser'
import { expect, it } from 'vitest'

/**
 * `options` comes last and may override the route or the sign-in. The locators are looked up anew
 * at each use, so they outlive a redraw; `today` is whichever cell is last in the grid.
 */
async function openProfile(options: WebOptions) {
  const app = await openWeb({ route: `${MAIN_ROUTE}?section=profile`, signedIn: true, ...options })
  await app.page.getByText('累计算力消耗（最近一年）').waitFor()
  const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).first()
  return { ...app, button, today: app.page.locator('.grid .cell').last(), tooltip: app.page.getByRole('tooltip') }
}

it('shows today in the heatmap without moving the page, and keeps the tooltip of a tap', async () => {
  const { page, today, tooltip } = await openProfile({ viewport: { width: 390, height: 560 }, touch: true })
  // The heatmap must have scrolled its newest cell into the 390 pixels by itself, while the
  // heading below shows that the page has not moved with it.
  await expect.poll(async () => (await today.boundingBox())!.x).toBeLessThan(390)
  expect((await page.getByRole('heading', { name: '个人中心' }).boundingBox())!.y).toBeGreaterThan(50)

  await page.setViewportSize({ width: 390, height: 900 })
  await page.getByRole('radio', { name: '每周' }).tap()
  // The scroll to today hides the tooltip, and may still be under way.
  await expect
    .poll(async () => (await today.tap(), tooltip.allInnerTexts()))
    .toEqual([expect.stringMatching(/ 至 .*\s总量 .* 算力/)])
})

it('walks the heatmap by keys, filters the bills and opens one', async () => {
  const { page, gateway, button, today, tooltip } = await openProfile({
    viewport: 'desktop',
    // Set before the start because the page asks for the activity while it opens. The last day, 14
    // May, holds 12.50, and the day before it 2.25.
    beforeStart: ({ gateway }) =>
      gateway.faults.answer('GET profile/activity/:metric', 200, {
        days: [
          { date: '2025-05-13', compute: '2.25' },
          { date: '2025-05-14', compute: '12.50' },
        ],
        updated_at: '2025-05-14T01:30:00Z',
        timezone: 'Asia/Tokyo',
      }),
  })
  // 01:30 UTC is 10:30 in Tokyo, nine hours ahead, so the time is shown in the zone the reply
  // names.
  await page.getByText('更新：2025/05/14 10:30 · Asia/Tokyo').waitFor()
  await today.focus()
  // One step up from the last cell is the day before, hence 2.25 and not 12.50.
  await page.keyboard.press('ArrowUp')
  await tooltip.getByText('2.25 算力').waitFor()
  await page.keyboard.press('Escape')
  await tooltip.waitFor({ state: 'detached' })
  expect(await accessibilityViolations(page, '.profile')).toEqual([])

  // The second click must not leave the picker closed, as its end date is needed next.
  await button('账单日期范围').dblclick()
  await page.getByRole('combobox', { name: '结束日期' }).click()
  // The calendar lies over the range dialog. Escape may close only the calendar, or the end date
  // could not be clicked again.
  await expect.poll(() => page.getByRole('dialog').count()).toBe(2)
  await page.keyboard.press('Escape')
  await page.getByRole('combobox', { name: '结束日期' }).click()
  await button('今天').click()
  await button('应用日期').click()
  // Only an end was chosen, so the start reads as unlimited. The poll after it proves that the
  // filter also reached the gateway.
  await page.getByText(/^不限 至 \d{4}-/).waitFor()
  await expect.poll(() => gateway.requests('GET billing/entries').pop()?.query.date_to).toMatch(/^\d{4}-/)
  await button('账单日期范围').click()
  await button('全部日期').click()

  await button('策略参数调优').click()
  await button(/^候选 1/).click()
  await page.getByText('子运行：bt_c1').waitFor()
  await button(/^样本外验证/).click()
  await page.getByText('子运行：bt_c1').waitFor({ state: 'detached' })
  expect(await accessibilityViolations(page, '.modal')).toEqual([])
})

it("marks notifications, and the footer's count follows", async () => {
  const { page, button } = await openProfile({ viewport: 'desktop' })
  await button('通知中心，3 条未读').click()
  await button('会话运行扣费，点击标记为已读').click()
  await button('通知中心，2 条未读').waitFor()
  await page.locator('.notification').last().scrollIntoViewIfNeeded()
  await expect.poll(() => page.locator('.notification').count()).toBe(12)
  expect(await accessibilityViolations(page, '.modal')).toEqual([])
  await button('全部标记为已读').click()
  // The name is matched exactly, so this button appears only when no unread count is left in it.
  await button('通知中心').waitFor()
})

it('signs out offline, and keeps only how the app looks', async () => {
  const othersLayout = 'mirt.workbench.layout:999:new'
  const { page, gateway, button, waitForRoute } = await openProfile({
    viewport: 'desktop',
    storage: { [othersLayout]: { width: 300 } },
  })
  await button('主题：暗黑').click()
  await button('字号：大').click()
  await page.locator('.workspace[data-theme="dark"][data-font-size="lg"]').waitFor()
  await button('对话工作台').click()
  await page.getByRole('textbox', { name: '消息内容', exact: true }).fill('尚未发出的问题')
  const stored = () => page.evaluate(() => JSON.stringify([{ ...localStorage }, { ...sessionStorage }]))
  // The draft must be in storage before the sign-out, or its absence afterwards would prove
  // nothing.
  await expect.poll(stored).toContain('尚未发出的问题')
  await page.evaluate(() => {
    // Plants two more entries that signing out has to remove: one that extends the record's key,
    // and one that carries only the key's last part. With a key ending in `:7` the second is
    // `mirt.workbench.layout:7:earlier-session`.
    const recordKey = Object.keys(localStorage).find(key => key.startsWith('mirt.next.workspace'))!
    localStorage.setItem(`${recordKey}:factor-detail.left-width`, '400')
    localStorage.setItem(`mirt.workbench.layout:${recordKey.split(':').pop()}:earlier-session`, '{}')
  })
  await button('个人中心').click()
  // The second request belongs to the return to the profile. Waiting for it here keeps it from
  // arriving late and upsetting the count at the end.
  await expect.poll(() => gateway.requests('GET billing/entries').length).toBe(2)

  // From here no call gets through, so the sign-out has to finish without the gateway.
  gateway.faults.refuseConnection('*', { times: Infinity })
  await userOf(page).signOut()
  await waitForRoute(SIGN_IN_ROUTE)

  const keys = (await stored()).match(/"mirt\.[^"]*"/g)
  // The keys are sorted because storage promises no order. The layout under the foreign id 999 has
  // to survive.
  expect(keys?.sort()).toEqual(['"mirt.ui.font-size"', '"mirt.ui.theme"', `"${othersLayout}"`])
  expect(gateway.requests('GET billing/entries')).toHaveLength(2)
})
