import { md5Hex } from '@/utils/md5'
import { apiRequest } from '../http'
import { extractAccessToken, unwrapAccountReply } from './accountReply'
import type { AuthSession } from './session'
import { fetchUserInfo } from './userRecord'

export type LoginMethod = 'password' | 'sms' | 'register'

export interface LoginInput {
  method: LoginMethod
  /** The dialling code without "+". */
  countryCode: string
  phone: string
  /** The code sent by SMS. */
  code?: string
  /** As typed; only its digest leaves the device. */
  password?: string
}

function loginCall({ method, countryCode, phone, code = '', password = '' }: LoginInput) {
  switch (method) {
    case 'password':
      return {
        path: '/velmoApi/login/pw',
        data: { countryCode, phone, password: md5Hex(password) },
        fallbackCode: 'LOGIN_FAILED',
      }
    case 'sms':
      return {
        path: '/velmoApi/login/loginByPhone',
        data: { countryCode, phoneNumber: phone, code },
        fallbackCode: 'LOGIN_FAILED',
      }
    case 'register':
      return {
        path: '/velmoApi/login/registerByPhone',
        data: { countryCode, phoneNumber: phone, code, password: md5Hex(password) },
        fallbackCode: 'REGISTER_FAILED',
      }
  }
}

/** Signs in or registers, then fetches the user whom the new token belongs to. */
export async function phoneLogin(input: LoginInput): Promise<AuthSession> {
  const { path, data, fallbackCode } = loginCall(input)
  const reply = await apiRequest(path, { method: 'POST', target: 'auth', auth: 'public', data })
  const accessToken = extractAccessToken(unwrapAccountReply(reply, fallbackCode))
  return { accessToken, refreshToken: null, user: await fetchUserInfo(accessToken) }
}
