import { AppConfig } from '../config'
import { createAndroidUpdateHost, type AndroidUpdateHost } from './androidHost'
import { decideUpdate, parseVersionCode, type ApkUpdate, type AppUpdateDecision } from './decision'

interface AppUpdateCheck {
  currentVersionCode: number
  currentVersionName: string | null
  decision: AppUpdateDecision
}

export type AppUpdateOutcome = 'unavailable' | 'no-config' | 'latest' | 'updated' | 'declined' | 'failed'

const AUTO_CHECK_INTERVAL_MS = 4 * 60 * 60 * 1000
const LOG_SOURCE = 'platform/appUpdate'

let lastAutoUpdateCheckAt = 0
let autoUpdateCheckRunning = false

/** Null when there is nothing to ask, or no installed version to compare the answer with. */
export async function checkAppUpdate(
  host = createAndroidUpdateHost(),
  manifestUrl = AppConfig.appUpdateUrl,
): Promise<AppUpdateCheck | null> {
  if (!host || !manifestUrl) return null
  const currentVersionCode = parseVersionCode(host.versionCode())
  if (currentVersionCode === null) return null
  const decision = decideUpdate(await host.fetchManifest(manifestUrl), currentVersionCode, manifestUrl)
  return { currentVersionCode, currentVersionName: host.versionName(), decision }
}

/** False when the user declined. What the system's installer makes of the file is not told to us. */
export async function runApkUpdate(host: AndroidUpdateHost, update: ApkUpdate): Promise<boolean> {
  if (!(await host.confirmUpdate(update))) return false
  host.showProgress()
  const path = await host.downloadApk(update.url).finally(() => host.hideProgress())
  host.installApk(path)
  return true
}

/** Never rejects. Says nothing unless there is an update, and asks at most once in four hours. */
export async function runAutoAppUpdate(
  host = createAndroidUpdateHost(),
  manifestUrl = AppConfig.appUpdateUrl,
): Promise<void> {
  if (!host || !manifestUrl || autoUpdateCheckRunning) return
  if (lastAutoUpdateCheckAt !== 0 && Date.now() - lastAutoUpdateCheckAt < AUTO_CHECK_INTERVAL_MS) return
  autoUpdateCheckRunning = true
  lastAutoUpdateCheckAt = Date.now()
  try {
    const check = await checkAppUpdate(host, manifestUrl)
    if (check?.decision.kind === 'apk') await runApkUpdate(host, check.decision)
  } catch (failure) {
    console.warn('[app-update] check failed', failure, LOG_SOURCE)
    host.toast('更新检查失败，请稍后重试')
  } finally {
    autoUpdateCheckRunning = false
  }
}

/** Never rejects. The user asked, so the four hours do not apply. */
export async function runManualAppUpdate(
  host = createAndroidUpdateHost(),
  manifestUrl = AppConfig.appUpdateUrl,
): Promise<AppUpdateOutcome> {
  if (!host) return 'unavailable'
  if (!manifestUrl) return 'no-config'
  try {
    const check = await checkAppUpdate(host, manifestUrl)
    if (!check) return 'unavailable'
    if (check.decision.kind === 'none') return 'latest'
    return (await runApkUpdate(host, check.decision)) ? 'updated' : 'declined'
  } catch (failure) {
    console.warn('[app-update] manual flow failed', failure, LOG_SOURCE)
    return 'failed'
  }
}
