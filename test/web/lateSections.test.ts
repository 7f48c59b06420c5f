import { openWeb } from '@test/harness/web'
import { expect, it } from 'vitest'

it('loads a section on first use, and whole when the first try failed', async () => {
  const { page, context } = await openWeb({ signedIn: true })
  const filesOfSection = /NextSchedules[^/]*\.(js|css)$/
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
