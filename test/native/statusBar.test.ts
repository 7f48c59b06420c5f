/*
 * Starts with the dark theme in storage, changes the page, and checks the last status bar call the
 * shell recorded.
 */
import { SIGN_IN_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'
import { expect, it } from 'vitest'

it('keeps the status bar readable in the dark theme after a page change', async () => {
  const app = await openNative({ storage: { 'mirt.ui.theme': 'dark' } })
  // Undefined while no such call was made, which the poll simply tries again.
  const statusBar = async () => (await app.calls()).filter(call => call.startsWith('statusBar')).pop()

  const signIn = await app.waitForRoute(SIGN_IN_ROUTE)
  await signIn.getByText('忘记密码').first().click()
  await app.waitForRoute('pages-sub/login/forgot')

  await expect.poll(statusBar).toBe('statusBar light')
})
