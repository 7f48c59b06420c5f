import { defineStore } from 'pinia'
import { ref, shallowRef } from 'vue'
import { AppConfig, isRealMode } from '@/platform/config'
import { isH5Platform } from '@/platform/probes'
import { claimTabStorage } from '@/platform/storage'
import { authAdapterFor, resolveAuthAdapterKind, type AuthAdapterKind } from '@/services/api/account/adapters'
import type { LoginInput } from '@/services/api/account/phoneLogin'
import { isUserId, type AuthSession, type AuthUser } from '@/services/api/account/session'
import { ApiError } from '@/services/api/apiError'
import { credentialProvider, type RequestCredential } from '@/services/api/authGates'
import { useIosPrivacyPolicyStore } from '@/stores/iosPrivacyPolicy'
import { removeStorageOfOthers, removeUserStorage } from '@/stores/userStorage'
import { attempt } from '@/utils/attempt'
import { isNonBlankText, isRecord } from '@/utils/values'
import { runLogoutHooks, saveTypedWork } from './logoutHooks'
import { realtimeLifecycle } from './realtimeLifecycle'
import { keptUserId, loadSession, removeForeignSession, removeSession, saveSession } from './storedSession'

type AuthStatus = 'anonymous' | 'authenticating' | 'authenticated' | 'error'

/** A failure that is not one of ours is told with the step at which it happened. */
function asLoginError(failure: unknown, step: string): ApiError {
  if (failure instanceof ApiError) return failure
  const reason = isRecord(failure) ? failure.message : failure
  const text = isNonBlankText(reason) ? reason.trim() : '认证运行时发生未知错误'
  return new ApiError(0, 'AUTH_ERROR', `${step}失败：${text}`, failure)
}

/** The one record of who is signed in. */
export const useAuthStore = defineStore('auth', () => {
  const privacyPolicy = useIosPrivacyPolicyStore()

  const session = shallowRef<AuthSession | null>(null)
  const status = ref<AuthStatus>('anonymous')
  const error = shallowRef<ApiError | null>(null)
  const currentAdapter = ref<AuthAdapterKind | null>(null)

  function provideCredential(): RequestCredential | null {
    if (status.value !== 'authenticated' || !session.value) return null
    const { accessToken, user } = session.value
    return { token: accessToken, userId: isUserId(user.id) ? String(user.id) : null, locale: AppConfig.locale }
  }

  function installCredentialProvider() {
    credentialProvider.current = provideCredential
  }

  function releaseCredentialProvider() {
    if (credentialProvider.current === provideCredential) credentialProvider.current = null
  }

  function enterSession(next: AuthSession) {
    claimTabStorage(String(next.user.id))
    session.value = next
    error.value = null
    status.value = 'authenticated'
    installCredentialProvider()
  }

  function leaveSession(next: Exclude<AuthStatus, 'authenticated'>, failure: ApiError | null = null) {
    releaseCredentialProvider()
    session.value = null
    error.value = failure
    status.value = next
  }

  function adapterKind(): AuthAdapterKind {
    return currentAdapter.value ?? resolveAuthAdapterKind()
  }

  /** A refused sign-in does not reject: the outcome is read from `status` and `error`. */
  async function login(requestedKind?: AuthAdapterKind, input?: Partial<LoginInput>): Promise<void> {
    if (privacyPolicy.isPending()) throw new ApiError(403, 'IOS_PRIVACY_CONSENT_REQUIRED', '请先阅读并同意隐私政策')
    suspendUser()
    leaveSession('authenticating')
    const kind = resolveAuthAdapterKind(requestedKind)
    currentAdapter.value = kind
    removeForeignSession(kind)

    let step = '请求登录接口'
    try {
      const signedIn = await authAdapterFor(kind).login(input)
      step = '保存登录会话'
      removeStorageOfOthers(String(signedIn.user.id))
      saveSession(kind, signedIn)
      step = '安装请求鉴权'
      enterSession(signedIn)
      if (isRealMode()) attempt(() => realtimeLifecycle.start())
    } catch (failure) {
      leaveSession('error', asLoginError(failure, step))
    }
  }

  /** Takes the stored session on trust, without a request; the first call shows whether its token still holds. */
  async function restore(): Promise<void> {
    const kind = resolveAuthAdapterKind()
    const loaded = loadSession(kind)
    currentAdapter.value = loaded.session || kind === 'app' ? kind : null
    if (loaded.session) return enterSession(loaded.session)
    claimTabStorage(keptUserId(kind))
    leaveSession(loaded.error ? 'error' : 'anonymous', loaded.error)
  }

  /** The user finds everything again at the next sign-in, unless somebody else signs in first. */
  function suspendUser() {
    saveTypedWork()
    runLogoutHooks()
  }

  /** Nothing of the user stays on the device. */
  function clearUser() {
    runLogoutHooks()
    // Not a hook of the screens that store things: a token may be rejected before their code has come.
    if (session.value) removeUserStorage(String(session.value.user.id))
  }

  function stopRealtime() {
    try {
      realtimeLifecycle.stop()
    } catch (failure) {
      error.value = new ApiError(0, 'REALTIME_STOP_FAILED', 'Realtime must stop before logout', failure)
      throw error.value
    }
  }

  /** Answers with the failure when the stored credential could not be removed. */
  function endSession(kind: AuthAdapterKind, expiredUser?: AuthUser): ApiError | null {
    leaveSession('anonymous')
    currentAdapter.value = null
    return removeSession(kind, expiredUser)
  }

  /** May reject; the caller then falls back to `forceLogout`. */
  async function logout(): Promise<void> {
    clearUser()
    const kind = adapterKind()
    stopRealtime()
    try {
      await authAdapterFor(kind).logout()
    } finally {
      const failure = endSession(kind)
      if (failure) leaveSession('error', failure)
    }
  }

  /** A sign-out on this device, whatever the storage and the realtime client do. */
  function forceLogout(): void {
    clearUser()
    endSession(adapterKind())
  }

  /** For a credential that the gateway no longer accepts. Nobody has signed out, so what the user has typed is kept. */
  function requireNewSignIn(): void {
    const user = session.value?.user
    suspendUser()
    attempt(stopRealtime)
    endSession(adapterKind(), user)
  }

  /**
   * Another browser tab may have signed in or out, or found the credential expired. The same user goes on here with the
   * new credential. Anyone else's session ends, and the stored one stays: it is the other tab's.
   */
  function followStoredSession(): void {
    if (!isH5Platform()) return
    // This tab may still keep something for a user whose session ran out here.
    if (status.value !== 'authenticated' || !session.value) return claimTabStorage(keptUserId(adapterKind()))
    const stored = loadSession(adapterKind()).session
    if (stored?.user.id === session.value.user.id) {
      const isNew = stored.accessToken !== session.value.accessToken
      session.value = stored
      // The old credential may have been refused by now, which has stopped the connection.
      if (isNew) attempt(() => realtimeLifecycle.start())
      return
    }
    if (keptUserId(adapterKind()) === String(session.value.user.id)) suspendUser()
    else clearUser()
    attempt(stopRealtime)
    leaveSession('anonymous')
    currentAdapter.value = null
  }

  /** Throws when the native app cannot store the change; the new user is shown all the same. */
  function updateSessionUser(user: AuthUser): void {
    if (status.value !== 'authenticated' || !session.value) return
    session.value = { ...session.value, user }
    saveSession(adapterKind(), session.value)
    installCredentialProvider()
  }

  return {
    session,
    status,
    error,
    currentAdapter,
    login,
    restore,
    logout,
    forceLogout,
    requireNewSignIn,
    followStoredSession,
    updateSessionUser,
  }
})
