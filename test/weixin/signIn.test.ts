/*
 * Covers both ways into the app: signing in with a password and registering a new number. Both
 * tests type through fill, which finds each field by its placeholder, and both end on the main
 * route.
 */
import { MAIN_ROUTE } from '@test/harness/builds'
import { SAMPLE_ACCOUNT } from '@test/harness/session'
import { openWeixin, type WeixinApp } from '@test/harness/weixin'
import { expect, it } from 'vitest'

async function fill(app: WeixinApp, texts: Record<string, string>) {
  for (const [placeholder, text] of Object.entries(texts)) {
    await app.type(await app.findByAttribute('placeholder', placeholder), text)
  }
}

it('signs in and arrives at a target that reached the page encoded twice', async () => {
  // Encoding keeps the inner query in one piece; otherwise its & would make session_id a parameter
  // of the sign-in page.
  const target = encodeURIComponent(`/${MAIN_ROUTE}?section=chat&session_id=shared-1`)
  const app = await openWeixin({ route: `pages/login/index?redirect=${target}` })
  await app.waitForText('密码登录')
  await app.tapText('登录')
  await app.waitForText('手机号不能为空')

  await fill(app, { 请输入您的手机号码: SAMPLE_ACCOUNT.phone, 请输入您的密码: SAMPLE_ACCOUNT.password })
  await app.tapText('登录')
  await app.waitForRoute(MAIN_ROUTE)
  expect(app.toasts).toContain('登录成功')
  expect(app.query()).toEqual({ section: 'chat', session_id: 'shared-1' })
})

it('registers a number of another country after a look at the agreement', async () => {
  const app = await openWeixin({ route: 'pages-sub/login/register' })
  // The picker reports an index as a string; the entry at 0 is the one stored as country code 376
  // below.
  await app.fire('wx-picker', 'change', { value: '0' })
  await fill(app, { 请输入您的手机号码: '312345', 请输入验证码: '123456' })
  // The agreement is opened with the form half filled, and the number must still be there
  // afterwards, as the code is requested without typing it again.
  await app.tapText('用户协议')
  await app.waitForText('四、风险提示')
  await app.tapText('返回')

  await app.tapText('获取验证码')
  await app.waitForText('60s')
  await fill(app, { '请设置6-32位登录密码': 'secret1', 请再次输入密码: 'secret1' })
  await app.tapText('注册')
  await fill(app, { 请输入你的昵称: '小林' })
  await app.tapText('完成')
  await app.waitForRoute(MAIN_ROUTE)
  expect(app.gateway.accounts.byPhone('376', '312345')?.name).toBe('小林')
})
