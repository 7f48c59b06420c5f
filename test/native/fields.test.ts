import { SIGN_IN_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'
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
