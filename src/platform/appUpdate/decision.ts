/*
 * Turns an untrusted manifest and the installed version code into either a package to install or a
 * reason for doing nothing. parseVersionCode reads the offered code here and the installed one in
 * the flows, so both follow the same rule.
 */
import { isNonBlankText } from '@/utils/values'
import { resolvePackageUrl } from './packageUrl'

/** As the update service sent it: every field may be missing or of another type. */
export interface AppUpdateManifest {
  enabled?: unknown
  versionCode?: unknown
  apkUrl?: unknown
  versionName?: unknown
  changelog?: unknown
  forceUpdate?: unknown
  /** Installed codes below it must update. */
  minVersionCode?: unknown
}

export interface ApkUpdate {
  kind: 'apk'
  url: string
  versionName: string
  changelog: string
  force: boolean
}

export type AppUpdateDecision = ApkUpdate | { kind: 'none'; reason: 'disabled' | 'invalid' | 'latest' }

/**
 * Takes numbers and text: ' 223 ' gives 223. Missing or blank values become 0 and, like negative
 * or fractional ones, end as null.
 */
export function parseVersionCode(value: unknown): number | null {
  const code = typeof value === 'number' ? value : Number(String(value ?? '').trim())
  return Number.isSafeInteger(code) && code > 0 ? code : null
}

/**
 * A minimum of another type is ignored rather than converted, so '300' forces nothing.
 */
function isBelowMinimum(installedCode: number, minimum: unknown): boolean {
  return typeof minimum === 'number' && Number.isSafeInteger(minimum) && installedCode < minimum
}

/**
 * The order matters: a manifest holding only `enabled: false` is 'disabled', not 'invalid'. Equal
 * or lower codes are 'latest', so nothing is ever downgraded.
 */
export function decideUpdate(
  manifest: AppUpdateManifest | null,
  installedCode: number,
  manifestUrl: string,
): AppUpdateDecision {
  if (manifest?.enabled === false) return { kind: 'none', reason: 'disabled' }
  const offeredCode = parseVersionCode(manifest?.versionCode)
  if (!manifest || offeredCode === null || !isNonBlankText(manifest.apkUrl)) return { kind: 'none', reason: 'invalid' }
  if (offeredCode <= installedCode) return { kind: 'none', reason: 'latest' }
  return {
    kind: 'apk',
    url: resolvePackageUrl(manifest.apkUrl.trim(), manifestUrl),
    versionName: isNonBlankText(manifest.versionName) ? manifest.versionName.trim() : `v${offeredCode}`,
    changelog: typeof manifest.changelog === 'string' ? manifest.changelog : '',
    force: manifest.forceUpdate === true || isBelowMinimum(installedCode, manifest.minVersionCode),
  }
}
