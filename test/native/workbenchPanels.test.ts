/*
 * Goes through two workbench panels of one session: the sandbox dialog, where a prewarm is
 * requested, and the factor library, where a search leads to an opened tab.
 */
import { expect, it } from 'vitest'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'

it('prewarms the sandbox, and finds and opens a factor', async () => {
  const app = await openNative({ signedIn: true })
  const view = await app.waitForRoute(MAIN_ROUTE)
  const press = (name: string) => view.getByRole('button', { name, exact: true }).click()
  await press('打开导航')
  await view.getByText('行业ETF动量轮动').click()
  await press('打开工作区')

  await press('沙箱状态与资源')
  await press('预热环境')
  await view.getByText('预热请求已提交').waitFor()
  await app.pressBack()
  // The back press must have closed the dialog before the tabs behind it are used.
  await view.getByRole('dialog', { name: '运行资源' }).waitFor({ state: 'detached' })

  await view.getByRole('tab', { name: '文件', exact: true }).click()
  await press('搜索因子库')
  await view.locator('.library-search input').fill('五日动量')
  // The latest factor request counts, because opening the library may already have sent one
  // without this term.
  await expect.poll(() => app.gateway.requests('GET factors').pop()?.query.q).toBe('五日动量')
  await press('打开因子 五日动量')
  await view.getByRole('tab', { name: '五日动量', selected: true }).waitFor()
})
