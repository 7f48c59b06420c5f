/** What the sign-in page asks of the account service, apart from the sign-in itself. */
import { md5Hex } from '@/utils/md5'
import { isRecord } from '@/utils/values'
import { ApiError } from '../apiError'
import { apiRequest, type RequestOptions } from '../http'
import { unwrapAccountReply } from './accountReply'

export interface PhoneAccount {
  /** The dialling code without "+". */
  countryCode: string
  phoneNumber: string
}

type SmsPurpose = 'LOGIN_REGISTER' | 'FORGOT_PASSWORD'

const CHALLENGE_DURATION_MS = 1000
const BEGINNER_TASK_ID = 1

async function askPublicly(path: string, fallbackCode: string, options: RequestOptions = {}): Promise<unknown> {
  return unwrapAccountReply(await apiRequest(path, { ...options, target: 'auth', auth: 'public' }), fallbackCode)
}

/** True when the number has no account. */
export async function isNewUser(account: PhoneAccount): Promise<boolean> {
  return (await askPublicly('/velmoApi/login/isNewUser', 'USER_CHECK_FAILED', { data: account })) === true
}

/** The service sends a code only against a challenge of its own. It comes with its answer, so no puzzle is shown. */
async function fetchChallenge(): Promise<{ uid: string; captcha: string }> {
  const data = await askPublicly('/velmoApi/login/slideCaptcha', 'CAPTCHA_FAILED')
  if (!isRecord(data) || typeof data.challengeId !== 'string' || typeof data.verificationCode !== 'string') {
    throw new ApiError(502, 'CAPTCHA_INVALID_RESPONSE', '验证码参数无效')
  }
  return { uid: data.challengeId, captcha: data.verificationCode }
}

export async function sendSmsCode(account: PhoneAccount, type: SmsPurpose): Promise<void> {
  const data = { ...account, type, ...(await fetchChallenge()), durationMs: CHALLENGE_DURATION_MS }
  await askPublicly('/velmoApi/sms/send', 'SMS_FAILED', { method: 'POST', data })
}

export async function resetPassword(account: PhoneAccount, code: string, newPassword: string): Promise<void> {
  const data = { ...account, code, password: md5Hex(newPassword) }
  await askPublicly('/velmoApi/login/password/recover', 'RESET_PASSWORD_FAILED', { method: 'POST', data })
}

/** Collects the computing power that a new account is given. */
export async function completeBeginnerTask(accessToken: string): Promise<void> {
  const reply = await apiRequest('/velmoApi/userTask/startup', {
    target: 'auth',
    token: accessToken,
    data: { taskId: BEGINNER_TASK_ID },
  })
  unwrapAccountReply(reply, 'BEGINNER_GUIDE_FAILED')
}
