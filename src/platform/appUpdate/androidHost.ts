/*
 * Gives the update flows their access to the phone: the installed version, the manifest request,
 * and the download, check and installation of a package, with dialogs and credentials lent by the
 * layers above. The functions of one host share the address of the manifest. fetchManifest sets
 * it, and downloadApk uses it to decide whether credentials go along and, where signatures cannot
 * be compared, whether HTTPS was used throughout. Fetch before downloading, because until then the
 * configured address counts.
 */
import { attempt } from '@/utils/attempt'
import { isNonBlankText, isRecord } from '@/utils/values'
import { AppConfig } from '../config'
import { showToast, type SystemConfirmOptions } from '../feedback'
import { isAndroidApp } from '../probes'
import type { ApkUpdate, AppUpdateManifest } from './decision'
import { compareWithInstalledApp } from './packageCheck'
import { httpOriginOf, isHttps } from './packageUrl'

/** What the update needs from the layers above the platform. */
interface UpdateServices {
  credentialHeaders(): Record<string, string>
  confirmDialog(options: SystemConfirmOptions): Promise<boolean>
  showProgressDialog(): void
  hideProgressDialog(): void
}

export interface AndroidUpdateHost {
  versionCode(): string | null
  versionName(): string | null
  /** Never rejects: whatever goes wrong, there is no manifest. */
  fetchManifest(url: string): Promise<AppUpdateManifest | null>
  /** The path of the downloaded file, once it is known to be safe to install. */
  downloadApk(url: string): Promise<string>
  installApk(path: string): void
  confirmUpdate(update: Pick<ApkUpdate, 'versionName' | 'changelog' | 'force'>): Promise<boolean>
  showProgress(): void
  hideProgress(): void
  toast(text: string): void
}

const MANIFEST_TIMEOUT_MS = 10_000
const TOAST_MS = 2400

let providedServices: UpdateServices | null = null

/**
 * Must run before a host is created without arguments: the default is read at that moment, and
 * without services the answer is null.
 */
export function provideUpdateServices(services: UpdateServices): void {
  providedServices = services
}

/**
 * The runtime's value wins if it is non-blank text; otherwise the base info is asked. A failed,
 * missing or empty answer becomes null, and a number becomes text.
 */
function versionText(fromRuntime: unknown, readBaseInfo: () => unknown): string | null {
  if (isNonBlankText(fromRuntime)) return fromRuntime
  return String(attempt(readBaseInfo) ?? '') || null
}

function requestManifest(url: string, header: Record<string, string>): Promise<AppUpdateManifest | null> {
  return new Promise((resolve, reject) => {
    uni.request({
      url,
      method: 'GET',
      header,
      timeout: MANIFEST_TIMEOUT_MS,
      // Another status or a body that is no record resolves to null, while a failed request
      // rejects; fetchManifest turns that into null as well.
      success: ({ statusCode, data }) => resolve(statusCode === 200 && isRecord(data) ? data : null),
      fail: reject,
    })
  })
}

function download(url: string, header: Record<string, string>): Promise<string> {
  return new Promise((resolve, reject) => {
    uni.downloadFile({
      url,
      header,
      success({ statusCode, tempFilePath }) {
        // A reply such as 404 also arrives as a success, so the status must be looked at, or an
        // error page would pass for the package.
        if (statusCode === 200 && tempFilePath) resolve(tempFilePath)
        else reject(new Error(`APK 下载失败（${statusCode ?? 'no status'}）`))
      },
      fail: failure => reject(new Error(failure?.errMsg || 'APK 下载失败')),
    })
  })
}

/** A manifest may point anywhere, and the user's token must not follow it to a stranger. */
function isOwnHost(packageUrl: string, manifestUrl: string): boolean {
  const origin = httpOriginOf(packageUrl)
  const ownOrigins = [manifestUrl, AppConfig.gatewayOrigin, AppConfig.apiBaseUrl].map(httpOriginOf)
  return origin !== null && ownOrigins.includes(origin)
}

function isSafeToInstall(path: string, packageUrl: string, manifestUrl: string): boolean {
  const verdict = compareWithInstalledApp(path)
  // Require HTTPS where the package's signature cannot be checked.
  return verdict === 'unknown' ? isHttps(packageUrl) && isHttps(manifestUrl) : verdict === 'ours'
}

/** Null anywhere but in the Android app. */
export function createAndroidUpdateHost(services = providedServices): AndroidUpdateHost | null {
  // `plus` may not be declared at all, and even naming it would then throw; hence the attempt.
  if (!services || !isAndroidApp() || !attempt(() => plus.runtime)) return null
  let manifestUrl = AppConfig.appUpdateUrl

  return {
    versionCode: () => versionText(plus.runtime.versionCode, () => uni.getAppBaseInfo().appVersionCode),
    versionName: () => versionText(plus.runtime.version, () => uni.getAppBaseInfo().appVersion),
    fetchManifest(url) {
      manifestUrl = url
      return requestManifest(url, services.credentialHeaders()).catch(() => null)
    },
    async downloadApk(url) {
      const path = await download(url, isOwnHost(url, manifestUrl) ? services.credentialHeaders() : {})
      // The rejection keeps runApkUpdate from reaching installApk with this file.
      if (!isSafeToInstall(path, url, manifestUrl)) throw new Error('APK 校验失败')
      return path
    },
    installApk: path => plus.runtime.install(path, { force: false }),
    confirmUpdate: ({ versionName, changelog, force }) =>
      services.confirmDialog({
        title: `发现新版本 ${versionName}`,
        content: changelog || '修复了若干问题并优化体验，是否立即更新？',
        confirmText: '立即更新',
        cancelText: '下次再说',
        cancellable: !force,
      }),
    showProgress: () => services.showProgressDialog(),
    hideProgress: () => services.hideProgressDialog(),
    toast: text => showToast(text, { durationMs: TOAST_MS }),
  }
}
