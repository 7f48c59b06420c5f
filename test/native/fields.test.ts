import { MAIN_ROUTE, SIGN_IN_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'
import { openInputMethod } from '@test/support/inputMethod'
import { expect, it } from 'vitest'

it.each(['android', 'ios'] as const)('a field takes the focus on %s, from a tap and from the app', async os => {
  const app = await openNative({ os, route: SIGN_IN_ROUTE })
  if (os === 'ios') await (await app.waitForRoute('pages/home/index')).getByText('同意并继续').click()
  const view = await app.waitForRoute(SIGN_IN_ROUTE)

  await view.locator('#login-password-field input').tap()
  await view.locator('#login-password-field .app-field--focused').waitFor()

  // A tap on the label asks for the focus in code.
  await view.locator('#login-phone-field .sign-in-field__label').tap()
  await view.locator('#login-phone-field .app-field--focused input:focus').waitFor()
  await app.page.keyboard.type('138')
  expect(await view.locator('#login-phone-field input').inputValue()).toBe('138')
  expect(app.errors).toEqual([])
})

it('takes a number that begins with its point, on the decimal keypad', async () => {
  const app = await openNative({ route: `${MAIN_ROUTE}?section=trading`, signedIn: true })
  const view = await app.waitForRoute(MAIN_ROUTE)
  await view.getByRole('button', { name: '新建', exact: true }).tap()
  const cash = view.locator('[aria-label=初始资金] input')
  const complaint = view.getByText('请输入不小于 0.01 的金额')
  await cash.fill('')
  await complaint.waitFor()
  await cash.pressSequentially('.25')
  await complaint.waitFor({ state: 'detached' })
  expect([await cash.inputValue(), await cash.getAttribute('inputmode')]).toEqual(['.25', 'decimal'])
})

it('names a file with the word that an input method has ended by Enter, and what follows', async () => {
  const app = await openNative({ route: `${MAIN_ROUTE}?session_id=session-2`, signedIn: true })
  const view = await app.waitForRoute(MAIN_ROUTE)
  const panel = view.getByLabel('通用工作台')
  await view.getByRole('button', { name: '打开工作区' }).tap()
  await panel.getByRole('tablist').first().waitFor()
  await app.pressBack()
  await panel.getByLabel('文件操作 研究', { exact: true }).tap()
  await view.getByRole('menuitem', { name: '新建文件', exact: true }).tap()
  await panel.locator('[aria-label=新建文件名称] input:focus').waitFor()

  const inputMethod = await openInputMethod(app.page)
  await inputMethod.compose('notes')
  await inputMethod.endWithEnter('notes')
  await app.page.keyboard.type('.md')
  await app.page.keyboard.press('Enter')
  await expect.poll(() => app.gateway.workspace.filesOf(1001).read('研究/notes.md')).toBeDefined()
  expect(app.gateway.workspace.filesOf(1001).read('研究/notes')).toBeUndefined()
})
