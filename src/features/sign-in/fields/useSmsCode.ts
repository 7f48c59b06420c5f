import { computed, onBeforeUnmount, ref } from 'vue'
import { isNewUser, sendSmsCode } from '@/services/api/account/signInCalls'
import { failureText } from '@/services/api/errorText'
import { clamp } from '@/utils/values'
import type { SignInView } from '../signInViews'
import type { SignInFields } from './useSignInFields'

const RESEND_AFTER_SECONDS = 60
const SECOND_MS = 1000

/** The button that asks for an SMS code. */
export function useSmsCode(view: SignInView, fields: SignInFields) {
  const isSending = ref(false)
  const secondsLeft = ref(0)
  const sendError = ref('')
  const canSend = computed(() => !isSending.value && secondsLeft.value === 0)

  let ticker: ReturnType<typeof setInterval> | undefined
  let isPageOpen = true

  /** Goes by the clock: a phone stops our timers while the user is away reading the message. */
  function startCountdown() {
    const startedAt = Date.now()
    secondsLeft.value = RESEND_AFTER_SECONDS
    ticker = setInterval(() => {
      const leftByClock = RESEND_AFTER_SECONDS - Math.round((Date.now() - startedAt) / SECOND_MS)
      // A clock that was set back must not prolong the wait.
      secondsLeft.value = clamp(leftByClock, 0, secondsLeft.value - 1)
      if (secondsLeft.value === 0) clearInterval(ticker)
    }, SECOND_MS)
  }

  async function sendLoginCode() {
    if (!canSend.value || !fields.check('phone')) return
    isSending.value = true
    sendError.value = ''
    const account = fields.account()
    try {
      if (view === 'sms' && (await isNewUser(account))) {
        const isStillEntered = fields.texts.phone === account.phoneNumber
        if (isStillEntered) fields.errors.phone = '该手机号尚未注册，请先注册'
        return
      }
      await sendSmsCode(account, view === 'forgot' ? 'FORGOT_PASSWORD' : 'LOGIN_REGISTER')
      if (isPageOpen) startCountdown()
    } catch (failure) {
      sendError.value = failureText(failure, '验证码发送失败，请稍后重试')
    } finally {
      isSending.value = false
    }
  }

  onBeforeUnmount(() => {
    isPageOpen = false
    clearInterval(ticker)
  })

  return { canSend, secondsLeft, sendError, sendLoginCode }
}
