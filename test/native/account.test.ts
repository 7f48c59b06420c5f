import { MAIN_ROUTE, SIGN_IN_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'
import { expect, it } from 'vitest'

it('previews and saves a task, shows the activity up to today, and signs out', async () => {
  const app = await openNative({ signedIn: true })
  const view = await app.waitForRoute(MAIN_ROUTE)
  const press = (name: string) => view.getByRole('button', { name, exact: true }).first().tap()
  await press('打开导航')
  await press('定时任务')
  await press('编辑')
  await press('预览')
  await view.getByText(/^3\. .* 08:30 · Asia\/Shanghai$/).waitFor()
  await app.pressBack()
  await view.getByText('编辑任务').waitFor({ state: 'detached' })
  await press('编辑')
  await press('保存修改')
  await view.getByText('任务已保存').waitFor()

  await press('打开导航')
  await press('个人中心')
  const today = view.locator('.grid .cell').nth(364)
  await expect.poll(async () => (await today.boundingBox())?.x, { timeout: 30_000 }).toBeLessThan(390)
  await expect.poll(async () => (await today.tap(), view.getByRole('tooltip').count()), { timeout: 30_000 }).toBe(1)
  await view.locator('.heatmap__week-days').tap()
  await view.getByRole('tooltip').waitFor({ state: 'detached' })

  await press('退出登录')
  await view.getByText('退出后将清除本机当前登录凭证').waitFor()
  await view.getByRole('button', { name: '退出登录' }).last().tap()
  await app.waitForRoute(SIGN_IN_ROUTE)
  const kept = Object.keys(await app.storage()).filter(key => /^mirt\.(?!ui\.)/.test(key))
  expect(kept).toEqual([])
})
