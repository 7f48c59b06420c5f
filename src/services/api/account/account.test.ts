import { platform } from '@test/support/fakePlatform'
import { useGateway } from '@test/support/gateway'
import { describe, expect, it } from 'vitest'
import { AppAuthAdapter, H5AuthAdapter, resolveAuthAdapterKind } from './adapters'
import { readAppCredential, saveAppCredential } from './appCredential'
import { isValidSession } from './session'
import { fetchUserInfo, updateUsername } from './userRecord'

const gateway = useGateway()
const phone = '13800138000'
const password = 'Passw0rd!'
const digest = expect.stringMatching(/^[0-9a-f]{32}$/)

describe('signing in', () => {
  it.each([
    [{ phone: ` ${phone} `, password, code: '1' }, { phone, password: digest }, 1001],
    [{ method: 'sms', phone, code: ' 123456 ', password }, { phoneNumber: phone, code: '123456' }, 1001],
    [
      { method: 'register', phone: '139', code: '123456', password },
      { phoneNumber: '139', code: '123456', password: digest },
      1003,
    ],
  ] as const)('sends only what %j needs', async (input, body, userId) => {
    const session = await H5AuthAdapter.login(input)
    expect(gateway.log[0].body).toEqual({ countryCode: '86', ...body })
    expect(session).toMatchObject({ refreshToken: null, user: { id: userId } })
    expect(gateway.accounts.userOfToken(session.accessToken)?.id).toBe(userId)
  })

  it.each([
    ['PHONE_REQUIRED', H5AuthAdapter, { phone: ' ' }],
    ['SMS_CODE_REQUIRED', H5AuthAdapter, { method: 'register', phone }],
    ['PASSWORD_REQUIRED', H5AuthAdapter, { method: 'register', phone, code: '1' }],
    ['AUTH_INPUT_REQUIRED', AppAuthAdapter, undefined],
  ] as const)('refuses with %s before any call', async (code, adapter, input) => {
    await expect(adapter.login(input)).rejects.toMatchObject({ status: 400, code })
    expect(gateway.log).toEqual([])
  })

  it.each([
    [
      { code: '1001', message: '' },
      { status: 401, code: '1001', message: '认证请求未通过' },
    ],
    ['<html>', { status: 401, code: 'LOGIN_FAILED' }],
    [
      { code: 0, data: { token: '', accessToken: 'good' } },
      { status: 502, code: 'AUTH_INVALID_RESPONSE' },
    ],
  ])('fails on the reply %j', async (reply, failure) => {
    gateway.faults.answer('POST /velmoApi/login/pw', 200, reply)
    await expect(H5AuthAdapter.login({ phone, password })).rejects.toMatchObject(failure)
  })

  it('finds the token under its other names', async () => {
    const token = gateway.accounts.issueToken(1002)
    gateway.faults.answer('POST /velmoApi/login/pw', 200, { code: '0', data: { access_token: ` ${token} ` } })
    expect(await AppAuthAdapter.login({ phone, password })).toMatchObject({ accessToken: token, user: { id: 1002 } })
  })

  it('never hands out the demo session in a real build', () => {
    expect(resolveAuthAdapterKind('mock')).toBe('h5')
  })
})

describe('the user record', () => {
  function answerWith(data: object) {
    gateway.faults.answer('GET /velmoApi/user/info', 200, { code: 200, data })
    return fetchUserInfo('token')
  }

  it('takes the first name that is not blank', async () => {
    expect(await answerWith({ id: 7, username: ' ', nickname: ' Li ', image: 3 })).toEqual({
      id: 7,
      name: 'Li',
      avatar: null,
    })
  })

  it.each([{ id: '7', username: 'Li' }, { id: 7 }])('is refused as %j', async data => {
    await expect(answerWith(data)).rejects.toMatchObject({ status: 502, code: 'USER_INFO_INVALID_RESPONSE' })
  })

  it('reports a refused change of name', async () => {
    gateway.faults.answer('POST /velmoApi/user/info/updateField', 200, { message: '昵称不可用' })
    await expect(updateUsername('token', '新名')).rejects.toMatchObject({
      code: 'USERNAME_UPDATE_FAILED',
      message: '昵称不可用',
    })
    expect(gateway.log[0]).toMatchObject({
      headers: { authorization: 'token' },
      body: { field: 'username', value: '新名' },
    })
  })
})

describe("the native app's credential", () => {
  const user = { id: 7, name: 'Li', avatar: null }

  it.each([
    [{ user }, true, true],
    [{}, true, false],
    [{ user: { ...user, id: 1.5 } }, true, false],
    [{ user, accessToken: 'a\nb' }, true, false],
    [{ user: { id: 7, name: 'Li' } }, false, false],
    [{ expiresAt: 'soon' }, false, false],
  ])('with %j is readable: %s, a session: %s', (fields, isReadable, isSession) => {
    const record = { accessToken: 'token', refreshToken: null, ...fields }
    platform.storage.set('mirt.app.credential', record)
    expect([readAppCredential().ok, isValidSession(record)]).toEqual([isReadable, isSession])
  })

  it('is checked before the storage is', () => {
    Object.assign(platform.uni, { setStorageSync: undefined })
    const results = ['', 'token'].map(accessToken => saveAppCredential({ accessToken, refreshToken: null }))
    expect(results).toMatchObject([
      { error: { code: 'APP_STORAGE_INVALID_VALUE' } },
      { error: { code: 'APP_STORAGE_UNAVAILABLE' } },
    ])
  })
})
