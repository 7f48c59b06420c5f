import { isRealMode } from '@/platform/config'
import { currentPlatform, isH5Platform } from '@/platform/probes'
import { isRecord } from '@/utils/values'
import { ApiError } from '../apiError'
import { clearAppCredential, throwIfFailed } from './appCredential'
import { phoneLogin, type LoginInput } from './phoneLogin'
import type { AuthSession } from './session'

export type AuthAdapterKind = 'app' | 'h5' | 'weapp' | 'mock'

interface AuthAdapter {
  login(input?: Partial<LoginInput>): Promise<AuthSession>
  logout(): Promise<void>
}

const DEFAULT_COUNTRY_CODE = '86'

/** Not secrets: they mark the demo session, which no service accepts and a real build discards. */
const MOCK_ACCESS_MARKER = 'mirt-demo-session:access'
const MOCK_REFRESH_MARKER = 'mirt-demo-session:refresh'

export const MockAuthAdapter: AuthAdapter = {
  async login() {
    const user = { id: 1, name: 'MIRT Demo', avatar: null }
    return { accessToken: MOCK_ACCESS_MARKER, refreshToken: MOCK_REFRESH_MARKER, user }
  },
  async logout() {},
}

export const AppAuthAdapter: AuthAdapter = {
  async login(input) {
    if (!input) throw new ApiError(400, 'AUTH_INPUT_REQUIRED', '请输入账号登录信息')
    const { method = 'password', countryCode = DEFAULT_COUNTRY_CODE, phone = '', code, password } = input
    return phoneLogin({ method, countryCode, phone, code, password })
  },
  async logout() {
    throwIfFailed(clearAppCredential())
  },
}

export const H5AuthAdapter: AuthAdapter = {
  async login(input = {}) {
    const { method = 'password', password } = input
    const countryCode = input.countryCode?.trim() || DEFAULT_COUNTRY_CODE
    const phone = input.phone?.trim()
    const code = input.code?.trim()
    if (!phone) throw new ApiError(400, 'PHONE_REQUIRED', '请输入手机号')
    if (method !== 'password' && !code) throw new ApiError(400, 'SMS_CODE_REQUIRED', '请输入短信验证码')
    if (method !== 'sms' && !password) throw new ApiError(400, 'PASSWORD_REQUIRED', '请输入密码')
    return phoneLogin({ method, countryCode, phone, code, password })
  },
  async logout() {},
}

/** The mini-program signs in by phone as the browser does; only its stored form differs. */
const WeappAuthAdapter: AuthAdapter = H5AuthAdapter

const ADAPTERS: Record<AuthAdapterKind, AuthAdapter> = {
  app: AppAuthAdapter,
  h5: H5AuthAdapter,
  weapp: WeappAuthAdapter,
  mock: MockAuthAdapter,
}

export function authAdapterFor(kind: AuthAdapterKind): AuthAdapter {
  return ADAPTERS[kind]
}

/** The data mode alone decides about "mock": nobody can ask a real build for the demo session. */
export function resolveAuthAdapterKind(requested?: AuthAdapterKind): AuthAdapterKind {
  if (!isRealMode()) return 'mock'
  if (requested && requested !== 'mock') return requested
  const platform = currentPlatform()
  if (platform.includes('app')) return 'app'
  return isH5Platform(platform) ? 'h5' : 'weapp'
}

/** Recognises the demo session, bare or inside the mini-program's stored record. */
export function isMockSession(record: unknown): boolean {
  if (!isRecord(record)) return false
  return [record, record.session].some(session => isRecord(session) && session.accessToken === MOCK_ACCESS_MARKER)
}
