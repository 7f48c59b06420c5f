/*
 * Builds the sweep rows for signing in by password or text message, registering and resetting a
 * password. The form helper opens the login page in a given view and fills its fields, and each
 * row adds the press that sends them. Several calls made by one press share a fragment, so a row
 * differs from its neighbour by the call it names. Success is read from a toast or from the next
 * step's text.
 */
import { h } from 'vue'
import MirtAccountLoginPage from '@/features/sign-in/MirtAccountLoginPage.vue'
import type { SignInView } from '@/features/sign-in/signInViews'
import { platform } from '../../fakePlatform'
import type { Screen } from '../screen'
import type { SweptCall } from '../sweep'
import { press, shows } from './steps'

const PASSWORD = 'Passw0rd!'
/**
 * Toasts go to the fake platform instead of the screen, so the check ignores the screen and
 * searches the recorded texts.
 */
const toasted = (text: string) => () => platform.toasts.some(toast => toast.includes(text))

function form(view: SignInView, fields: Record<string, string>) {
  return {
    page: () => h(MirtAccountLoginPage, { view }),
    keeps: fields.手机号码,
    async reach(screen: Screen) {
      // Fields are typed one after another in the order they are written, and each key must equal
      // the visible field name.
      for (const [name, text] of Object.entries(fields)) await screen.type(name, text)
    },
  }
}

const known = { 手机号码: '13800138000' }
const code = { 短信验证码: '123456' }
const byPassword = {
  ...form('password', { ...known, 密码: PASSWORD }),
  act: press('登录'),
  isDone: toasted('登录成功'),
}
const bySms = form('sms', { ...known, ...code })
/**
 * Done when a countdown such as "59s" is shown, which follows the last of the calls behind this
 * button.
 */
const askingForCode = { ...bySms, act: press('获取验证码'), told: /失败|超时|不可用|未通过/, isDone: shows(/\d+s/) }
const registering = form('register', { 手机号码: '13900139000', ...code, 密码: PASSWORD, 再次输入密码: PASSWORD })

export const signInCalls = (): SweptCall[] => [
  { call: 'POST /velmoApi/login/pw', ...byPassword },
  { call: 'GET /velmoApi/user/info', ...byPassword },
  { call: 'POST /velmoApi/login/loginByPhone', ...bySms, act: press('登录'), isDone: toasted('登录成功') },
  { call: 'GET /velmoApi/login/isNewUser', ...askingForCode },
  { call: 'GET /velmoApi/login/slideCaptcha', ...askingForCode },
  { call: 'POST /velmoApi/sms/send', ...askingForCode },
  { call: 'POST /velmoApi/login/registerByPhone', ...registering, act: press('注册'), isDone: shows('用户名设置') },
  {
    call: 'GET /velmoApi/userTask/startup',
    ...registering,
    act: press('注册'),
    isOneOff: true,
    told: /用户名设置/,
    keeps: undefined,
    isDone: toasted('500算力'),
  },
  {
    call: 'POST /velmoApi/user/info/updateField',
    page: registering.page,
    // The nickname step comes after registration, so the whole registration is carried out first
    // and act is left with finishing the profile.
    async reach(screen) {
      await registering.reach(screen)
      await screen.press('注册')
      await screen.type('昵称', '小林')
    },
    act: press('完成'),
    keeps: '小林',
    isDone: toasted('欢迎加入'),
  },
  {
    call: 'POST /velmoApi/login/password/recover',
    ...form('forgot', { ...known, ...code, 新密码: PASSWORD, 确认新密码: PASSWORD }),
    act: press('重置'),
    isDone: toasted('密码重置成功'),
  },
]
