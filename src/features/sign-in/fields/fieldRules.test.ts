import { expect, it } from 'vitest'
import { fieldError, filterInput } from './fieldRules'

it.each([
  ['phone', '138-0013 8000a', '13800138000'],
  ['phone', '1'.repeat(30), '1'.repeat(24)],
  ['code', '验证码 1234567', '123456'],
  ['password', 'a b密\\~！!', 'ab\\~!'],
  ['confirmPassword', 'x'.repeat(33), 'x'.repeat(32)],
  ['nickname', 'Lin ', 'Lin '],
] as const)('filters the %s "%s"', (field, typed, kept) => {
  expect(filterInput(field, typed)).toBe(kept)
})

it.each([
  ['phone', '', 'password', '+86', '手机号不能为空'],
  ['phone', '', 'sms', '+86', '请输入手机号码'],
  ['phone', '12800138000', 'sms', '+86', '手机号格式不正确'],
  ['phone', '12800138000', 'sms', '+852', ''],
  ['code', '12345', 'sms', '+86', '请输入6位验证码'],
  ['password', '', 'password', '+86', '密码不能为空'],
  ['password', '12345', 'password', '+86', '密码格式错误'],
  ['password', '', 'forgot', '+86', '密码需为6-32位'],
  ['password', '12345', 'register', '+86', '密码需为6-32位'],
  ['password', '123456', 'register', '+86', ''],
  ['confirmPassword', 'x', 'register', '+86', '两次输入的密码不一致'],
  ['nickname', '  ', 'register', '+86', '请输入昵称'],
] as const)('judges the %s "%s" in the view %s with %s', (field, text, view, dialCode, error) => {
  const texts = { phone: '', code: '', password: '', confirmPassword: '', nickname: '', [field]: text }
  expect(fieldError(field, texts, view, dialCode)).toBe(error)
})
