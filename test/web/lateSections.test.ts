/*
 * Checks when the code of rarely used parts is fetched, by watching network requests and by making
 * them fail. One test expects the workbench files only after the workbench is opened, the other
 * expects a section to recover from a failed load.
 */
import { openWeb } from '@test/harness/web'
import { userOf } from '@test/support/webUser'
import { expect, it, vi } from 'vitest'

it('loads nothing for the tabs of a workbench until it is opened', async () => {
  const { page } = await openWeb({ signedIn: true })
  const { button } = userOf(page)
  const lateFiles: string[] = []
  // One matching request adds two entries, the match and its group, so the list is only good for
  // telling none from some.
  page.on('request', request => lateFiles.push(...(request.url().match(/Next(Files|Research)\b.*\.js$/) ?? [])))

  // The wait starts before the click, so that a quick response is not missed.
  const resources = page.waitForResponse(/\/resources$/)
  await button('行业ETF动量轮动').click()
  await (await resources).finished()
  // The thread is still settling at its end, and a click during that may not leave the popup open.
  await vi.waitFor(async () => {
    await button('查看运行详情').last().click()
    await page.getByRole('dialog').waitFor({ timeout: 3000 })
  }, 60_000)
  await page.keyboard.press('Escape')
  expect(lateFiles).toEqual([])

  await button('打开工作区').click()
  await page.getByRole('tab', { name: '策略回测' }).waitFor()
  expect(lateFiles).not.toEqual([])
})

it('loads a section on first use, and whole when the first try failed', async () => {
  const { page, context } = await openWeb({ signedIn: true })
  const filesOfSection = /NextSchedules[^/]*\.(js|css)$/
  // A section can show its heading without its styles, so the retry must also bring a sheet that
  // has rules.
  const hasStyles = () =>
    page.evaluate(() =>
      [...document.styleSheets].some(sheet => sheet.href?.includes('NextSchedules') && sheet.cssRules.length),
    )
  await page.getByRole('button', { name: '定时任务', exact: true }).waitFor()
  await context.route(filesOfSection, route => route.abort())

  await page.getByRole('button', { name: '定时任务', exact: true }).click()
  await page.getByText('页面加载失败').waitFor()
  await context.unroute(filesOfSection)
  await page.getByRole('button', { name: '重试' }).click()

  await page.getByRole('heading', { name: '定时任务' }).first().waitFor()
  expect(await hasStyles()).toBe(true)
})
