/** What the sign-in fields take, and what is wrong with their texts. */
import type { FieldName, SignInView } from '../signInViews'

export type FieldTexts = Record<FieldName, string>

const MAINLAND_DIAL_CODE = '+86'
const MAINLAND_MOBILE = /^1[3-9]\d{9}$/
const PHONE_MAX_LENGTH = 24
const CODE_LENGTH = 6
const PASSWORD_MIN_LENGTH = 6
const PASSWORD_MAX_LENGTH = 32
/** Everything but the ASCII letters, digits and punctuation marks. */
const NOT_IN_PASSWORDS = /[^!-~]/g

/** What stays of a typed or pasted text. */
export function filterInput(field: FieldName, text: string): string {
  switch (field) {
    case 'phone':
      return text.replace(/\D/g, '').slice(0, PHONE_MAX_LENGTH)
    case 'code':
      return text.replace(/\D/g, '').slice(0, CODE_LENGTH)
    case 'password':
    case 'confirmPassword':
      return text.replace(NOT_IN_PASSWORDS, '').slice(0, PASSWORD_MAX_LENGTH)
    case 'nickname':
      // Trimming now would forbid a blank inside a name and break off Chinese input methods.
      return text
  }
}

function phoneError(phone: string, view: SignInView, dialCode: string): string {
  if (!phone) return view === 'password' ? '手机号不能为空' : '请输入手机号码'
  return dialCode === MAINLAND_DIAL_CODE && !MAINLAND_MOBILE.test(phone) ? '手机号格式不正确' : ''
}

function passwordError(password: string, view: SignInView): string {
  if (password.length >= PASSWORD_MIN_LENGTH) return ''
  if (view !== 'password') return '密码需为6-32位'
  return password ? '密码格式错误' : '密码不能为空'
}

/** The error of one field among filtered texts; the empty text when it is in order. */
export function fieldError(field: FieldName, texts: FieldTexts, view: SignInView, dialCode: string): string {
  switch (field) {
    case 'phone':
      return phoneError(texts.phone, view, dialCode)
    case 'code':
      return texts.code.length === CODE_LENGTH ? '' : '请输入6位验证码'
    case 'password':
      return passwordError(texts.password, view)
    case 'confirmPassword':
      return texts.confirmPassword === texts.password ? '' : '两次输入的密码不一致'
    case 'nickname':
      return texts.nickname.trim() ? '' : '请输入昵称'
  }
}
