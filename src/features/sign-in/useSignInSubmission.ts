import { computed, ref } from 'vue'
import { showToast } from '@/platform/feedback'
import { LoginPagePath } from '@/platform/routes/routing'
import type { LoginMethod } from '@/services/api/account/phoneLogin'
import type { AuthSession } from '@/services/api/account/session'
import { completeBeginnerTask, resetPassword } from '@/services/api/account/signInCalls'
import { updateUsername } from '@/services/api/account/userRecord'
import { failureText } from '@/services/api/errorText'
import { useAuthStore } from '@/stores/auth'
import { ignore } from '@/utils/attempt'
import { formLayout, NicknameLayout, type SignInView } from './signInViews'
import type { SignInFields } from './fields/useSignInFields'
import type { SignInNavigation } from './useSignInNavigation'

const LoginTexts = { failed: '登录失败，请稍后再试', unreachable: '登录服务暂时无法连接，请稍后重试' }
const RegisterTexts = { failed: '注册失败，请稍后再试', unreachable: '注册服务暂时无法连接，请稍后重试' }

/** What the action button does: sign in, register and then name the account, or reset the password. */
export function useSignInSubmission(view: SignInView, fields: SignInFields, navigation: SignInNavigation) {
  const auth = useAuthStore()
  const { texts } = fields
  const fallbacks = view === 'register' ? RegisterTexts : LoginTexts

  const step = ref<'form' | 'name'>('form')
  const isBusy = ref(false)
  const formError = ref('')
  const layout = computed(() => (step.value === 'name' ? NicknameLayout : formLayout(view)))

  async function saveNewPassword() {
    await resetPassword(fields.account(), texts.code, texts.password)
    showToast('密码重置成功，请使用新密码登录')
    navigation.openPage(LoginPagePath)
  }

  async function welcomeNewUser({ accessToken, user }: AuthSession) {
    showToast('注册成功！')
    await completeBeginnerTask(accessToken).then(() => showToast('恭喜！您已获得500算力'), ignore)
    texts.nickname = user.name
    step.value = 'name'
  }

  async function signIn(method: LoginMethod) {
    const { countryCode, phoneNumber } = fields.account()
    // The store picks the adapter of this platform.
    await auth.login(undefined, { method, countryCode, phone: phoneNumber, code: texts.code, password: texts.password })

    if (!auth.session) {
      formError.value = failureText(auth.error, fallbacks.failed)
    } else if (method === 'register') {
      await welcomeNewUser(auth.session)
    } else {
      showToast('登录成功')
      navigation.enterApp()
    }
  }

  async function saveNickname() {
    const { session } = auth
    if (!session) {
      formError.value = '登录已失效，请重新登录'
      return
    }
    const name = texts.nickname.trim()
    await updateUsername(session.accessToken, name)
    auth.updateSessionUser({ ...session.user, name })
    showToast('欢迎加入 Velmora！')
    navigation.enterApp()
  }

  async function submitLoginForm() {
    if (isBusy.value) return
    formError.value = ''
    if (!fields.check(...layout.value.fields.map(field => field.name))) return

    isBusy.value = true
    try {
      if (step.value === 'name') await saveNickname()
      else if (view === 'forgot') await saveNewPassword()
      else await signIn(view)
    } catch (failure) {
      formError.value = failureText(failure, step.value === 'name' ? '保存失败，请稍后再试' : fallbacks.unreachable)
    } finally {
      isBusy.value = false
    }
  }

  return { step, layout, isBusy, formError, submitLoginForm }
}
