import { MAIN_ROUTE } from '@test/harness/builds'
import { openNative, type NativeOptions } from '@test/harness/native'
import { expect, it } from 'vitest'

async function openOnConversation(options: NativeOptions = {}) {
  const app = await openNative({ signedIn: true, ...options })
  const view = await app.waitForRoute(MAIN_ROUTE)
  const press = (name: string | RegExp) => view.getByRole('button', { name, exact: true }).click()
  const heading = (name: string) => view.getByRole('heading', { name, exact: true })

  await view.getByLabel('消息内容').waitFor()
  if (!options.viewport) await press('打开导航')
  await view.getByText('行业ETF动量轮动').click()
  await press('打开工作区')
  await view.getByRole('tablist', { name: '研究视图' }).waitFor()
  return { ...app, view, press, heading, workbench: view.getByLabel('通用工作台') }
}

it('backs out of everything with the back key before it offers to leave', async () => {
  const { view, press, pressBack, heading, workbench, calls, gateway } = await openOnConversation()
  expect(gateway.requests('GET models')).toHaveLength(1)
  expect(gateway.requests('GET sessions')).toHaveLength(1)

  await pressBack()
  await workbench.getByText('工作目录', { exact: true }).waitFor()
  await pressBack()
  await workbench.waitFor({ state: 'hidden' })

  await press('打开导航')
  await press(/^通知中心/)
  await heading('通知中心').waitFor()
  await pressBack()
  await view.getByLabel('消息内容').waitFor()

  await press('打开导航')
  await view.getByRole('dialog', { name: '研究工作台导航' }).waitFor()
  await pressBack()
  await view.getByRole('dialog').waitFor({ state: 'hidden' })

  const callsBefore = (await calls()).length
  await pressBack()
  await expect.poll(async () => (await calls()).slice(callsBefore).join()).toMatch(/toast|quit/)
})

it('keeps a tabbed workbench beside the chat on a tablet, and folds the sidebar for the market', async () => {
  const { view, press, heading, workbench } = await openOnConversation({ viewport: 'tablet' })
  await workbench.getByRole('tab', { name: '工作区', exact: true }).waitFor()
  await expect.poll(() => workbench.boundingBox()).toMatchObject({ x: 384, width: 424 })
  await press('展开侧栏')
  await expect.poll(() => workbench.boundingBox()).toMatchObject({ x: 514, width: 294 })

  await press('行情')
  await heading('Mirt 行情').waitFor()
  await view.getByRole('button', { name: '展开侧栏' }).waitFor()
})
