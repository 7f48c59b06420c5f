// @vitest-environment jsdom
import { platform, usePlatform, type PlatformKind } from '@test/support/fakePlatform'
import { useGateway } from '@test/support/gateway'
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { CountryLabels } from './fields/countryDialCodes'
import MirtAccountLoginPage from './MirtAccountLoginPage.vue'
import type { SignInView } from './signInViews'

const gateway = useGateway()
enableAutoUnmount(afterEach)
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function openPage(view: SignInView, kind: PlatformKind = 'android') {
  usePlatform(kind)
  const page = mount(MirtAccountLoginPage, { props: { view }, global: { plugins: [createPinia()] } })
  const fire = async (selector: string, type: string, value?: string | number) => {
    page.get(selector).element.dispatchEvent(new CustomEvent(type, { detail: { value } }))
    await flushPromises()
  }
  return { page, fire, type: (field: string, text: string) => fire(`#login-${field}-field input`, 'input', text) }
}

it('keeps the chosen country by its row and sends its code', async () => {
  const { page, fire, type } = openPage('register')
  await type('phone', '2025550100')
  await fire('#login-phone-field input', 'blur')
  expect(page.text()).toContain('手机号格式不正确')

  const unitedStates = CountryLabels.indexOf('美国 +1')
  for (const answer of [CountryLabels.indexOf('加拿大 +1'), String(unitedStates), 192, -1, '']) {
    await fire('picker', 'change', answer)
  }
  expect(page.get('picker').attributes('value')).toBe(String(unitedStates))
  expect(page.text()).not.toContain('手机号格式不正确')

  await fire('.login__send', 'tap')
  await expect.poll(() => page.get('.login__send').text()).toBe('60s')
  expect(gateway.requests('POST /velmoApi/sms/send')[0].body).toMatchObject({
    countryCode: '1',
    phoneNumber: '2025550100',
    type: 'LOGIN_REGISTER',
    durationMs: 1000,
  })
})

it('allows another code after 60 seconds, also when they passed in the background or the clock was set back', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  const { page, fire, type } = openPage('forgot')
  const button = page.get('.login__send')
  await type('phone', '13800138000')
  await fire('.login__send', 'tap')
  await fire('.login__send', 'tap')
  while (button.text() !== '60s') await flushPromises()

  await vi.advanceTimersByTimeAsync(1000)
  await fire('.login__send', 'tap')
  expect(button.text()).toBe('59s')

  vi.setSystemTime(Date.now() - 3_600_000)
  await vi.advanceTimersByTimeAsync(1000)
  expect(button.text()).toBe('58s')

  vi.setSystemTime(Date.now() + 3_600_000 + 57_000)
  await vi.advanceTimersByTimeAsync(1000)
  expect([button.text(), button.attributes('aria-disabled')]).toEqual(['获取验证码', 'false'])
  expect(gateway.requests('POST /velmoApi/sms/send')).toHaveLength(1)
})

it('sends no code against a malformed challenge', async () => {
  gateway.faults.answer('GET /velmoApi/login/slideCaptcha', 200, { code: 200, data: { challengeId: 1 } })
  const { page, fire, type } = openPage('register')
  await type('phone', '13900000000')
  await fire('.login__send', 'tap')

  await expect.poll(() => page.text()).toContain('验证码参数无效')
  expect(page.get('.login__send').text()).toBe('获取验证码')
  expect(gateway.requests('POST /velmoApi/sms/send')).toEqual([])
})

it('replaces the page when no further one can be opened', async () => {
  platform.uni.navigateTo.mockImplementation(call => call?.fail?.({ errMsg: 'navigateTo:fail webview count limit' }))
  await openPage('password', 'weixin').fire('.sign-in-link', 'tap')
  expect(platform.navigations).toMatchObject([{ call: 'redirectTo', url: '/pages-sub/login/forgot' }])
})

it('refuses to sign in before the consent on iOS', async () => {
  const { page, fire, type } = openPage('password', 'ios')
  await type('phone', '13800138000')
  await type('password', 'Passw0rd!')
  await fire('.login__submit', 'tap')

  expect(page.get('[role=alert]').text()).toBe('请先阅读并同意隐私政策')
  expect(platform.uni.request).not.toHaveBeenCalled()
})

describe('with the keyboard open over a window of 844 px', () => {
  const FIELD = 'login-password-field'

  async function focusPassword(kind: PlatformKind, fieldBottom: number) {
    const listeners = new Set<(event: { height: number }) => void>()
    const query = {
      in: () => query,
      select: () => query,
      boundingClientRect: (answer: (rect: object) => void) => ({ exec: () => answer({ bottom: fieldBottom }) }),
    }
    Object.assign(platform.uni, {
      onKeyboardHeightChange: listeners.add.bind(listeners),
      offKeyboardHeightChange: listeners.delete.bind(listeners),
      createSelectorQuery: () => query,
    })
    const { page, fire } = openPage('password', kind)
    await fire(`#${FIELD} input`, 'focus')

    async function layout() {
      await flushPromises()
      const host = page.get('.login-scroll-host')
      return [host.attributes('scroll-into-view'), (host.element.lastElementChild as HTMLElement).style.height]
    }
    const setKeyboard = (height: number) => listeners.forEach(listener => listener({ height }))
    return { page, fire, layout, setKeyboard, listeners }
  }

  it.each([
    ['covers the field', 844, 527, [FIELD, '300px']],
    ['stays clear of the field', 844, 526, ['', '300px']],
    ['shrinks the window', 544, 527, [FIELD, '0px']],
  ])('makes room and scrolls as needed when it %s', async (_name, windowHeight, fieldBottom, expected) => {
    const { layout, setKeyboard } = await focusPassword('android', fieldBottom)
    setKeyboard(300)
    platform.resizeWindow(390, windowHeight)
    expect(await layout()).toEqual(expected)

    setKeyboard(0)
    expect(await layout()).toEqual(['', '0px'])
  })

  it('goes by the visual viewport in a browser', async () => {
    vi.stubGlobal('visualViewport', { height: 500 })
    const { layout } = await focusPassword('web', 520)
    expect(await layout()).toEqual([FIELD, '0px'])
  })

  it('gives the room back on a tap outside the fields in WeChat, and stops listening with the page', async () => {
    const { page, layout, setKeyboard, listeners } = await focusPassword('weixin', 600)
    const tap = (selector: string) => page.get(selector).element.dispatchEvent(new Event('tap', { bubbles: true }))
    setKeyboard(300)
    tap(`#${FIELD} input`)
    expect(await layout()).toEqual([FIELD, '300px'])

    tap('.login__title')
    expect(await layout()).toEqual(['', '0px'])
    page.unmount()
    expect(listeners.size).toBe(0)
  })
})
