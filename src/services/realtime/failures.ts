import { ApiError } from '@/services/api/apiError'
import { isGatewayFailure } from '@/services/api/replies'
import { CONFIG_INVALID } from './address'

/** Why a connection ended. Screens match on the wording of the messages. */
export interface Failure {
  error: Error
  /** After "stop" and "sign-out" the client stays down until it is asked to connect again. */
  outcome: 'reconnect' | 'stop' | 'sign-out'
}

const POLICY_VIOLATION = 1008
const SIGN_IN_CLOSE_CODES = [4401, 4403]
const PASSING_ERROR_CODE = /^STREAM_UNAVAILABLE$|MAINTENANCE/
const REFUSAL_CODE = /AUTH|FORBIDDEN/
/** A refusal may concern a single right. Only these words make it one of the credential. */
const ABOUT_SIGN_IN = /登录|认证/

export function passingFailure(message: string): Failure {
  return { error: new Error(message), outcome: 'reconnect' }
}

export function fatalFailure(message: string): Failure {
  return { error: new Error(message), outcome: 'stop' }
}

function refusedCredential(message: string): Failure {
  return { error: new Error(message), outcome: 'sign-out' }
}

export function failureOfClose(code: number): Failure {
  if (SIGN_IN_CLOSE_CODES.includes(code)) return refusedCredential('登录已失效，请重新登录')
  return code === POLICY_VIOLATION ? fatalFailure('实时连接已断开') : passingFailure('实时连接已断开')
}

/** Null for an error that concerns one channel only. */
export function failureOfErrorFrame(code: string, message: string): Failure | null {
  // First: a maintenance notice may well ask the user to "sign in again later".
  if (PASSING_ERROR_CODE.test(code)) return passingFailure(message)
  if (!REFUSAL_CODE.test(code)) return null
  return ABOUT_SIGN_IN.test(message) ? refusedCredential(message) : fatalFailure(message)
}

/** Classes what was thrown on the way to a socket: by the address, the ticket request or the platform. */
export function failureOfOpening(thrown: unknown): Failure {
  if (!(thrown instanceof Error)) return passingFailure('实时连接失败')
  if (!(thrown instanceof ApiError)) return { error: thrown, outcome: 'reconnect' }

  // A 403 without the gateway's own words comes from a firewall on the way, which knows no credentials.
  const isRefused = thrown.status === 401 || (thrown.status === 403 && isGatewayFailure(thrown.details))
  if (isRefused) return { error: thrown, outcome: 'sign-out' }
  if (thrown.status === 404) {
    return { error: new ApiError(404, 'NEXT_REALTIME_UNAVAILABLE', '实时服务暂不可用'), outcome: 'reconnect' }
  }
  return { error: thrown, outcome: thrown.code === CONFIG_INVALID ? 'stop' : 'reconnect' }
}
