import { MAIN_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'
import { expect, it } from 'vitest'

it('opens a file beside the chat, saves an edit, and closes its menu on Back', async () => {
  const app = await openNative({ route: `${MAIN_ROUTE}?session_id=session-2`, signedIn: true })
  const view = await app.waitForRoute(MAIN_ROUTE)
  const disk = app.gateway.workspace.filesOf(1001)
  const panel = view.getByLabel('通用工作台')

  await view.getByRole('button', { name: '打开工作区' }).tap()
  await panel.getByRole('tablist').first().waitFor()
  await app.pressBack()
  await panel.getByText('研究', { exact: true }).tap()
  await panel.getByLabel('文件操作 草稿').tap()
  await view.getByRole('menu').waitFor()
  await app.pressBack()
  await view.getByRole('menu').waitFor({ state: 'detached' })

  await panel.getByText('params.json').tap()
  await panel.locator('.file-text .code-row__code').first().tap()
  await panel.locator('textarea:focus').waitFor()
  await app.page.keyboard.type('"top": 5,')
  await expect.poll(() => disk.read('研究/params.json')?.toString(), { timeout: 20_000 }).toContain('"top": 5,')
  await panel.getByRole('button', { name: '撤销编辑' }).tap()
  await expect.poll(() => disk.read('研究/params.json')?.toString(), { timeout: 20_000 }).not.toContain('"top": 5,')
})

it('keeps the caret and what is read in their place, from the tap into a line to a change by the agent', async () => {
  const app = await openNative({ route: `${MAIN_ROUTE}?section=files`, signedIn: true })
  const view = await app.waitForRoute(MAIN_ROUTE)
  const disk = app.gateway.workspace.filesOf(1001)
  const lines = Array.from({ length: 80 }, (_, index) => `line ${index + 1}`)
  disk.write('研究/params.json', lines.join('\n'))
  const panel = view.getByLabel('通用工作台')
  await panel.getByText('研究', { exact: true }).tap()
  await panel.getByText('params.json').tap()
  const row = panel.locator('.code-row', { hasText: 'line 13' })
  const top = (await row.boundingBox())!.y

  await row.tap({ position: { x: 200, y: 10 } })
  await panel.locator('textarea:focus').waitFor()
  await app.page.keyboard.type('!')
  await panel.getByText('已自动保存').waitFor()
  expect((await row.boundingBox())!.y).toBe(top)

  disk.write('研究/params.json', `# agent\n${disk.read('研究/params.json')}`)
  await app.hide()
  await app.show()
  await expect.poll(() => panel.locator('textarea').inputValue(), { timeout: 20_000 }).toContain('# agent')
  await app.page.keyboard.type('?')
  await expect.poll(() => disk.read('研究/params.json')?.toString(), { timeout: 20_000 }).toContain('line 13!?\n')
})
