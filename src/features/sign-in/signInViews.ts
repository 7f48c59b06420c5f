/** What each view of the sign-in page shows. */
import type { FieldKeyboard } from '@/components/controls/textField'
import { isWeixinPlatform } from '@/platform/probes'
import { LoginPagePath } from '@/platform/routes/routing'

export type SignInView = 'password' | 'sms' | 'register' | 'forgot'
export type FieldName = 'phone' | 'code' | 'password' | 'confirmPassword' | 'nickname'

export interface FieldLayout {
  name: FieldName
  id: string
  label: string
  placeholder: string
  autocomplete: string
  keyboard?: FieldKeyboard
  /** Only where no filter cuts the text: a limit would cut what is pasted before its blanks and dashes are gone. */
  maxlength?: number
  canReveal?: boolean
}

export interface ViewLink {
  question: string
  text: string
  path: string
}

interface FormLayout {
  /** The form's accessible name. */
  name: string
  title: string
  hint?: string
  fields: FieldLayout[]
  action: string
  links: ViewLink[]
}

const code: FieldLayout = {
  name: 'code',
  id: 'login-code-field',
  label: '短信验证码',
  placeholder: '请输入验证码',
  autocomplete: 'one-time-code',
  keyboard: 'numeric',
}

const password: FieldLayout = {
  name: 'password',
  id: 'login-password-field',
  label: '密码',
  placeholder: '请输入您的密码',
  autocomplete: 'current-password',
  canReveal: true,
}

const newPassword: FieldLayout = { ...password, placeholder: '请设置6-32位登录密码', autocomplete: 'new-password' }

const confirmPassword: FieldLayout = {
  name: 'confirmPassword',
  id: 'login-confirm-password-field',
  label: '再次输入密码',
  placeholder: '请再次输入密码',
  autocomplete: 'new-password',
}

const registerLink: ViewLink = { question: '还没有账号？', text: '立即注册', path: '/pages-sub/login/register' }

const Views: Record<SignInView, Omit<FormLayout, 'name'>> = {
  password: {
    title: '密码登录',
    fields: [password],
    action: '登录',
    links: [
      registerLink,
      { question: '已有账号想用验证码登录？', text: '验证码登录', path: '/pages-sub/login/smscode' },
    ],
  },
  sms: {
    title: '验证码登录',
    fields: [code],
    action: '登录',
    links: [registerLink, { question: '想用密码登录？', text: '密码登录', path: LoginPagePath }],
  },
  register: {
    title: '注册账号',
    fields: [code, newPassword, confirmPassword],
    action: '注册',
    links: [{ question: '已有账号？', text: '去登录', path: LoginPagePath }],
  },
  forgot: {
    title: '重置密码',
    fields: [
      code,
      { ...newPassword, label: '新密码', placeholder: '请设置6-32位新密码', canReveal: false },
      { ...confirmPassword, label: '确认新密码', placeholder: '请再次输入新密码' },
    ],
    action: '重置',
    links: [{ question: '想起来了？', text: '去登录', path: LoginPagePath }],
  },
}

/** Every view begins with the phone number. */
export function formLayout(view: SignInView): FormLayout {
  const phone: FieldLayout = {
    name: 'phone',
    id: 'login-phone-field',
    label: '手机号码',
    placeholder: '请输入您的手机号码',
    // Password managers file a password under the field that is marked as the user name.
    autocomplete: view === 'sms' ? 'tel-national' : 'username',
    keyboard: isWeixinPlatform() ? 'text' : 'numeric',
  }
  return { ...Views[view], name: '账号认证', fields: [phone, ...Views[view].fields] }
}

export const NicknameLayout: FormLayout = {
  name: '用户名设置',
  title: '用户名设置',
  hint: '给自己取一个昵称，之后可在个人中心随时修改',
  fields: [
    {
      name: 'nickname',
      id: 'login-nickname-field',
      label: '昵称',
      placeholder: '请输入你的昵称',
      autocomplete: 'nickname',
      maxlength: 20,
    },
  ],
  action: '完成',
  links: [],
}
