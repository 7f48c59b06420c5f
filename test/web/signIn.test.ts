import type { Gateway } from '@gateway/index'
import { MAIN_ROUTE, SIGN_IN_ROUTE } from '@test/harness/builds'
import { SAMPLE_ACCOUNT } from '@test/harness/session'
import { accessibilityViolations, openWeb, type WebOptions } from '@test/harness/web'
import { userOf } from '@test/support/webUser'
import { expect, it } from 'vitest'

const SIGN_IN = 'POST /velmoApi/login/pw'
const SEND_CODE = 'POST /velmoApi/sms/send'
const NEW_PHONE = '13900000000'
const CREDENTIALS = { 手机号码: SAMPLE_ACCOUNT.phone, 密码: SAMPLE_ACCOUNT.password }

async function openSignIn(options: WebOptions = {}) {
  const app = await openWeb({ route: SIGN_IN_ROUTE, viewport: 'phone', ...options })
  const { page } = app
  const { button, field } = userOf(page)
  const sees = (text: string) => page.getByText(text, { exact: true }).first().waitFor()

  async function fill(texts: Record<string, string>) {
    for (const [name, text] of Object.entries(texts)) await field(name).fill(text)
  }

  async function follow(link: string, title: string) {
    await page.getByRole('link', { name: link }).click()
    await page.getByRole('heading', { name: title, exact: true }).waitFor()
  }

  async function register() {
    await fill({ 手机号码: NEW_PHONE, 短信验证码: '123456', 密码: 'secret1', 再次输入密码: 'secret1' })
    await button('注册').click()
    await field('昵称').waitFor()
  }

  return { ...app, field, button, sees, fill, follow, register }
}

it.each(['phone', 'desktop'] as const)('signs a newcomer in by keyboard alone on a %s', async viewport => {
  const app = await openSignIn({ route: '', viewport })
  await app.field('手机号码').focus()
  expect(app.gateway.requests('*').filter(request => request.path.includes('velmoApi'))).toEqual([])
  expect(await accessibilityViolations(app.page)).toEqual([])

  await app.page.keyboard.type('138 0013-8000x')
  await app.page.keyboard.press('Tab')
  await app.page.keyboard.type(SAMPLE_ACCOUNT.password)
  await app.page.keyboard.press('Enter')
  await app.waitForRoute(MAIN_ROUTE)
})

it('offers the fields to password managers and shows the password without leaving its field', async () => {
  const app = await openSignIn()
  await app.fill(CREDENTIALS)
  expect(await app.page.locator('form input[autocomplete=username]').inputValue()).toBe(SAMPLE_ACCOUNT.phone)
  const password = app.page.locator('form input[autocomplete=current-password]:focus')
  expect(await password.getAttribute('type')).toBe('password')

  await app.button('显示密码').click()
  await app.button('隐藏密码').waitFor()
  expect(await password.getAttribute('type')).toBe('text')
})

it('shows every error at once, sends nothing and moves nothing', async () => {
  const app = await openSignIn({ route: 'pages-sub/login/register', viewport: { width: 320, height: 740 } })
  await app.fill({ 再次输入密码: 'x' })
  const before = await app.button('注册').boundingBox()
  await app.button('注册').click()

  for (const error of ['请输入手机号码', '请输入6位验证码', '密码需为6-32位', '两次输入的密码不一致'])
    await app.sees(error)
  expect(await app.button('注册').boundingBox()).toEqual(before)
  expect(app.gateway.requests('POST /velmoApi/login/registerByPhone')).toEqual([])
  expect(await accessibilityViolations(app.page)).toEqual([])
})

it.each<[string, (faults: Gateway['faults']) => void, string]>([
  ['refusing', faults => faults.answer(SIGN_IN, 200, { code: '1001', message: '账号已冻结' }), '账号已冻结'],
  ['broken', faults => faults.answer(SIGN_IN, 502, '<html>Bad Gateway</html>'), '服务暂时不可用，请稍后重试'],
  ['senseless', faults => faults.answer(SIGN_IN, 200, { code: '200', data: {} }), '登录服务未返回有效会话'],
  ['absent', faults => faults.refuseConnection(SIGN_IN, { times: Infinity }), '网络连接失败，请检查网络后重试'],
])('keeps what was typed and works again after a %s service', async (_name, disturb, message) => {
  const app = await openSignIn()
  disturb(app.gateway.faults)
  await app.fill(CREDENTIALS)
  const before = await app.button('登录').boundingBox()
  await app.button('登录').click()
  await expect.poll(() => app.page.getByRole('alert').innerText()).toBe(message)
  expect(await app.button('登录').boundingBox()).toEqual(before)

  app.gateway.faults.clear()
  await app.button('登录').click()
  await app.waitForRoute(MAIN_ROUTE)
})

it('asks a slow service only once', async () => {
  const app = await openSignIn()
  const call = app.gateway.faults.hold(SIGN_IN)
  await app.fill(CREDENTIALS)
  await app.page.keyboard.press('Enter')
  await call.arrived
  await app.page.keyboard.press('Enter')
  expect(await app.button('处理中').isDisabled()).toBe(true)

  call.release()
  await app.waitForRoute(MAIN_ROUTE)
  expect(app.gateway.requests(SIGN_IN)).toHaveLength(1)
})

it('signs in by code, carrying the target but not the typed text from view to view', async () => {
  const target = `/${MAIN_ROUTE}?section=files`
  const app = await openSignIn({ route: `pages/login/index?redirect=${encodeURIComponent(target)}` })
  await app.fill(CREDENTIALS)
  await app.follow('验证码登录', '验证码登录')
  expect(await app.field('手机号码').inputValue()).toBe('')

  await app.fill({ 手机号码: NEW_PHONE })
  await app.button('获取验证码').click()
  await app.sees('该手机号尚未注册，请先注册')
  expect(app.gateway.requests(SEND_CODE)).toEqual([])

  await app.fill({ 手机号码: SAMPLE_ACCOUNT.phone })
  await app.button('获取验证码').click()
  await app.page.getByRole('button', { name: /^\d+s$/, disabled: true }).waitFor()
  await app.fill({ 短信验证码: '123456' })
  await app.button('登录').click()
  await app.page.waitForURL(url => url.hash === `#${target}`)
})

it('registers a number of a country chosen by keyboard, and saves a nickname with a blank in it', async () => {
  const app = await openSignIn({ route: 'pages-sub/login/register' })
  await app.page.getByRole('combobox', { name: '国家或地区' }).press('ArrowDown')
  await app.sees('+57')
  await app.register()
  await app.sees('恭喜！您已获得500算力')
  expect(await app.field('昵称').inputValue()).toBe('用户0000')

  await app.fill({ 昵称: ' ' })
  await app.button('完成').click()
  await app.sees('请输入昵称')

  await app.field('昵称').pressSequentially(' Lin Yan ')
  await app.page.keyboard.press('Enter')
  await app.waitForRoute(MAIN_ROUTE)
  expect(app.gateway.accounts.byPhone('57', NEW_PHONE)?.name).toBe('Lin Yan')
})

it('says so when the session has ended in the nickname step, and the brand leads back to sign-in', async () => {
  const app = await openSignIn({ route: '' })
  app.gateway.faults.answer('GET /velmoApi/userTask/startup', 401)
  await app.follow('立即注册', '注册账号')
  await app.register()
  await app.page.waitForFunction(() => !localStorage.getItem('mirt.auth.session'))
  await app.button('完成').click()
  await app.sees('登录已失效，请重新登录')

  await app.follow('Velmora', '密码登录')
})

it('leads from the home page to the main page again and again', async () => {
  const app = await openSignIn({ route: '', signedIn: true })
  await app.waitForRoute(MAIN_ROUTE)
  await app.page.evaluate(() => (location.hash = '#/pages-sub/login/forgot'))
  await app.page.getByRole('link', { name: 'Velmora' }).click()
  await app.waitForRoute(MAIN_ROUTE)
})

it('resets a password, with which the user then signs in', async () => {
  const app = await openSignIn()
  await app.follow('忘记密码？', '重置密码')
  await app.fill({ 手机号码: SAMPLE_ACCOUNT.phone, 短信验证码: '123456', 新密码: 'changed1', 确认新密码: 'changed1' })
  await app.button('获取验证码').click()
  await expect.poll(() => app.gateway.requests(SEND_CODE)[0]?.body).toMatchObject({ type: 'FORGOT_PASSWORD' })
  await app.button('重置').click()
  await app.sees('密码登录')

  await app.fill({ ...CREDENTIALS, 密码: 'changed1' })
  await app.button('登录').click()
  await app.waitForRoute(MAIN_ROUTE)
})

it('loads each agreement with its own page only, and returns to the form as it was', async () => {
  const scripts: Promise<string>[] = []
  const app = await openSignIn({
    route: 'pages-sub/login/register',
    storage: { 'mirt.ui.font-size': 'lg' },
    beforeStart: ({ page }) => page.on('response', reply => reply.url().endsWith('.js') && scripts.push(reply.text())),
  })
  const isLoaded = async (words: string) => (await Promise.all(scripts)).some(script => script.includes(words))
  await app.fill({ 手机号码: NEW_PHONE })

  for (const [title, heading] of [
    ['用户协议', '四、风险提示'],
    ['隐私政策', '附录：定义'],
  ]) {
    expect(await isLoaded(heading)).toBe(false)
    await app.follow(title, title)
    const fontSizeOf = (name: string) =>
      app.page.getByRole('heading', { name, exact: true }).evaluate(element => getComputedStyle(element).fontSize)
    expect([await fontSizeOf(title), await fontSizeOf(heading)]).toEqual(['17px', '18px'])
    expect(await isLoaded(heading)).toBe(true)
    expect(await accessibilityViolations(app.page)).toEqual([])

    await app.button('返回').click()
    expect(await app.field('手机号码').inputValue()).toBe(NEW_PHONE)
  }
})

it('leads from an agreement that was opened directly to sign-in', async () => {
  const app = await openSignIn({ route: 'pages-sub/login/privacy-policy?from=link' })
  await app.button('返回').click()
  await app.waitForRoute(SIGN_IN_ROUTE)
})
