// @vitest-environment jsdom
import { platform, usePlatform } from '@test/support/fakePlatform'
import { sessionFor, useGateway } from '@test/support/gateway'
import { firePage } from '@test/support/pageHooks'
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { useAuthStore } from '@/stores/auth'
import NextAccountFooter from './NextAccountFooter.vue'

const WALLET = 'GET /velmoApi/userWallet/myWallet'
const UNREAD = 'GET notifications/unread-count'

const gateway = useGateway()
enableAutoUnmount(afterEach)
afterEach(() => void vi.useRealTimers())

/**
 * Signs in before mounting, so the footer finds a session at once. A test that needs another
 * platform must choose it before calling this.
 */
async function mountFooter() {
  const pinia = createPinia()
  const auth = useAuthStore(pinia)
  function signIn(userId: number) {
    platform.storage.set('mirt.auth.session', sessionFor(gateway, userId))
    usePlatform('web')
    return auth.restore()
  }
  // `signIn` switches to the web platform, so the system info from before is copied back for the
  // mounting.
  const system = { ...platform.systemInfo }
  await signIn(1001)
  Object.assign(platform.systemInfo, system)

  const footer = mount(NextAccountFooter, { global: { plugins: [pinia] } })
  // While timers are faked, `vi.waitFor` moves them on by its interval at each try, so waiting
  // here also uses up some of the footer's 30 s.
  const shows = (text: string) =>
    vi.waitFor(() => expect(footer.text()).toContain(text), { timeout: 4000, interval: 5 })
  return { footer, auth, signIn, shows }
}

describe('the account footer', () => {
  it('reads again 30 s after both replies, and not while hidden or gone', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const { footer, shows } = await mountFooter()
    const requestsAfter = async (ms: number) => {
      await vi.advanceTimersByTimeAsync(ms)
      return platform.uni.request.mock.calls.length
    }
    await shows('12,860.50 算力')
    // The first round makes two requests, wallet and unread count. The check stops 100 ms short of
    // the 30 s because `shows` may have moved the clock a little.
    expect(await requestsAfter(29_900)).toBe(2)

    gateway.accounts.byId(1001).computingPower = 7
    expect(await requestsAfter(100)).toBe(4)
    await shows('7.00 算力')

    firePage('hide')
    // Three intervals pass without a request. Showing the page then reads at once, without waiting
    // for a timer.
    expect(await requestsAfter(90_000)).toBe(4)
    gateway.accounts.byId(1001).computingPower = 8
    firePage('show')
    expect(await requestsAfter(0)).toBe(6)
    await shows('8.00 算力')

    footer.unmount()
    expect(await requestsAfter(90_000)).toBe(6)
  })

  it('keeps the last values through failures, and drops the note after the next success', async () => {
    gateway.notifications.setUnreadCount(1001, 150)
    const { footer, shows } = await mountFooter()
    await shows('99+')

    // Both reads fail in the same round, so the two notes appear joined in one line while the old
    // amount and count stay.
    gateway.faults.answer(WALLET, 500)
    gateway.faults.answer(UNREAD, 500)
    footer.vm.refresh()
    await shows('余额更新失败，显示上次数据；通知状态暂时无法更新')
    expect(footer.text()).toContain('12,860.50 算力')
    expect(footer.get('.footer__bell').attributes('aria-label')).toBe('通知中心，150 条未读')

    gateway.notifications.setUnreadCount(1001, 0)
    footer.vm.refresh()
    await vi.waitFor(() => expect(footer.find('[role="status"]').exists()).toBe(false))
    expect(footer.find('.footer__badge').exists()).toBe(false)
  })

  // A code given as text and an amount given as text are both accepted, and null counts as 0. A
  // missing amount, or a failing code inside an HTTP 200 reply, leaves no balance to show, as
  // nothing was loaded before.
  it.each([
    [{ code: '0', data: { computingPower: '12.5' } }, '12.50 算力'],
    [{ code: 200, data: { computingPower: null } }, '0.00 算力'],
    [{ code: 200, data: { acorn: 3 } }, '余额暂时无法加载'],
    [{ code: 500, data: { computingPower: 1 } }, '余额暂时无法加载'],
  ])('shows the wallet reply %j as "%s"', async (reply, text) => {
    gateway.faults.answer(WALLET, 200, reply)
    await (await mountFooter()).shows(text)
  })

  it('shows nothing of the account before, however late its reply comes', async () => {
    const { footer, signIn, shows } = await mountFooter()
    await shows('12,860.50')
    const late = gateway.faults.hold(WALLET)
    footer.vm.refresh()
    // The request of the first account must be under way before the switch, or there would be no
    // late reply to test.
    await late.arrived

    await signIn(1002)
    await flushPromises()
    // The old balance has to go on the switch itself, before the new one is there.
    expect(footer.text()).not.toContain('12,860.50')
    await shows('500.00')

    late.release()
    // A reply that is rightly ignored leaves nothing to wait for, so a short real delay gives it
    // time to do harm. Comparing the whole text also catches a stray note.
    await new Promise(resolve => setTimeout(resolve, 100))
    expect(footer.text()).toBe('通知中心500.00 算力周周量化')
  })

  it('falls back to the initial when the avatar is no web address or does not load', async () => {
    const { footer, auth } = await mountFooter()
    const avatarFor = async (name: string, avatar: string) => {
      auth.updateSessionUser({ id: 1001, name, avatar })
      await flushPromises()
      return footer.get('.avatar')
    }
    // A blank name has no initial, so a fixed character stands in.
    expect((await avatarFor(' ', 'ftp://host/a.png')).text()).toBe('用')

    // This character takes two UTF-16 units, so an initial cut by `charAt(0)` would be half a
    // character.
    await (await avatarFor('𠮷田', 'https://host/a.png')).get('image').trigger('error')
    expect(footer.get('.avatar').text()).toBe('𠮷')
    // A failed image counts against its own address only: a new address is tried again.
    expect((await avatarFor('𠮷田', 'https://host/b.png')).find('image').exists()).toBe(true)
  })

  // On iOS the label only states the balance and a tap opens nothing; on Android the same place
  // leads to the payment page.
  it.each([
    ['android', '打开算力充值入口', [['http://mirt.localhost/zentrafol/pay?type=power']]],
    ['ios', '算力余额 12,860.50', []],
  ] as const)('on %s names the balance "%s" and opens %j', async (system, label, opened) => {
    const openURL = vi.fn()
    usePlatform(system)
    Object.assign(globalThis, { plus: { runtime: { openURL } } })
    const { footer, shows } = await mountFooter()
    await shows('12,860.50')

    await footer.get(`[aria-label="${label}"]`).trigger('tap')
    expect(openURL.mock.calls).toEqual(opened)
  })
})
