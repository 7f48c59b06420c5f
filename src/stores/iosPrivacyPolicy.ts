/*
 * Answers whether the iOS app still lacks consent and lets callers wait for it. `accept` stores
 * the consent, ends the pending state and releases whoever waits; elsewhere nothing is ever
 * pending and waiting resolves at once.
 */
import { defineStore } from 'pinia'
import { ref } from 'vue'
import { isIosApp } from '@/platform/probes'
import { readStorage, writeStorage } from '@/platform/storage'

const STORAGE_KEY = 'mirt.ios.privacy-policy.version'
const CONSENT_VERSION = 1

/** On the iOS app nothing may happen on the user's behalf until they have accepted the privacy policy once. */
export const useIosPrivacyPolicyStore = defineStore('iosPrivacyPolicy', () => {
  const acceptedNow = ref(false)
  let storedAccepted: boolean | undefined
  const waiters: Array<() => void> = []

  function isPending(): boolean {
    if (!isIosApp()) return false
    // Read only once: a stored `false` is kept by `??=` too, so after that `acceptedNow` alone can
    // end the pending state.
    storedAccepted ??= readStorage(STORAGE_KEY) === CONSENT_VERSION
    return !acceptedNow.value && !storedAccepted
  }

  function accept() {
    if (!isPending()) return
    writeStorage(STORAGE_KEY, CONSENT_VERSION)
    acceptedNow.value = true
    waiters.splice(0).forEach(release => release())
  }

  function waitForAcceptance(): Promise<void> {
    return isPending() ? new Promise(resolve => waiters.push(resolve)) : Promise.resolve()
  }

  return { isPending, accept, waitForAcceptance }
})
