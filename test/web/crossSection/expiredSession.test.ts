/*
 * Ends a session under two browser tabs with different unsent texts, signs in again in each, and
 * expects each text back in its own tab. The message that was refused must then go out by a retry
 * and start a single run.
 */
import { MAIN_ROUTE } from '@test/harness/builds'
import { SAMPLE_ACCOUNT } from '@test/harness/session'
import { openMainPage } from '@test/support/mainPage'
import { userOf } from '@test/support/webUser'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'

const composerOf = (page: Page) => userOf(page).field('消息内容')
const phoneOf = (page: Page) => userOf(page).field('手机号码')

async function signIn(page: Page) {
  await phoneOf(page).fill(SAMPLE_ACCOUNT.phone)
  await userOf(page).field('密码').fill(SAMPLE_ACCOUNT.password)
  await page.keyboard.press('Enter')
  await page.waitForURL(url => url.hash.includes(MAIN_ROUTE))
}

it('brings back what stood in two browser tabs when the session ran out, and the message that was refused', async () => {
  const { page, context, gateway, press } = await openMainPage('')
  await composerOf(page).fill('要发的问题')
  const other = await context.newPage()
  await other.goto(page.url())
  // As after a look at another site.
  await other.goto('about:blank')
  await other.goBack()
  await composerOf(other).fill('那边的草稿')

  // Nothing is pressed in the other tab after this, yet it too has to come to the sign-in form.
  gateway.accounts.revokeTokens()
  await composerOf(page).press('Enter')
  await Promise.all([page, other].map(tab => phoneOf(tab).waitFor()))
  // Tabs of one context share localStorage, so a look from one covers both.
  expect(await page.evaluate(() => JSON.stringify({ ...localStorage }))).not.toContain('accessToken')

  // The first tab must keep its form through this, as it is filled in next.
  await signIn(other)
  await expect.poll(() => composerOf(other).inputValue()).toBe('那边的草稿')
  await signIn(page)
  await press('重试发送')
  await expect.poll(() => gateway.conversation.effects()).toMatchObject([{ kind: 'start', text: '要发的问题' }])
})
