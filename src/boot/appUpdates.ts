/*
 * Hands the update code the dialogs and request headers it needs, and starts the check that fits
 * the platform; on others nothing happens.
 */
import { confirmDialog, hideProgressDialog, showProgressDialog } from '@/components/dialog/dialogs'
import { provideUpdateServices, registerMiniProgramUpdate, runAutoAppUpdate } from '@/platform/appUpdate'
import { isAndroidApp, isWeixinPlatform } from '@/platform/probes'
import { credentialHeaders } from '@/services/api/http'

/** The screen that the user came for loads first. */
const UPDATE_CHECK_DELAY_MS = 4000

export function installAppUpdates(): void {
  provideUpdateServices({ credentialHeaders, confirmDialog, showProgressDialog, hideProgressDialog })
}

/**
 * Runs at every show of the app that the iOS consent does not hold back, not only at launch.
 */
export function lookForAppUpdate(): void {
  if (isAndroidApp()) setTimeout(() => runAutoAppUpdate(), UPDATE_CHECK_DELAY_MS)
  if (isWeixinPlatform()) registerMiniProgramUpdate()
}
