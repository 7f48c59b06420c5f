import { attempt } from '@/utils/attempt'

/** The build replaces `process.env.UNI_PLATFORM` as text; no `process` exists at run time. */
declare const process: { env: { UNI_PLATFORM?: string } }

const buildPlatform = process.env.UNI_PLATFORM
let platformOfThisBuild = ''

function normalize(value: unknown): string {
  return typeof value === 'string' ? value.trim().toLowerCase() : ''
}

/** "app", "mp-weixin", "web" or "h5"; the empty text when nothing is known. */
export function currentPlatform(): string {
  if (platformOfThisBuild) return platformOfThisBuild
  const id = normalize(attempt(() => uni.getSystemInfoSync().uniPlatform)) || normalize(buildPlatform)
  // On a phone the system information is a blocking call to the shell, and a built app never changes platform.
  if (buildPlatform) platformOfThisBuild = id
  return id
}

export function isAppPlatform(id = currentPlatform()): boolean {
  const platform = normalize(id)
  return platform === 'app' || platform.startsWith('app-')
}

export function isWeixinPlatform(id = currentPlatform()): boolean {
  return normalize(id) === 'mp-weixin'
}

export function isH5Platform(id = currentPlatform()): boolean {
  const platform = normalize(id)
  return platform === 'web' || platform.includes('h5')
}

function operatingSystem(): string {
  const reportedByRuntime = normalize(attempt(() => plus.os.name))
  if (reportedByRuntime) return reportedByRuntime
  const system = attempt(() => uni.getSystemInfoSync())
  return normalize(system?.osName) || normalize(system?.platform)
}

export function isAndroidApp(id = currentPlatform()): boolean {
  return isAppPlatform(id) && operatingSystem() === 'android'
}

export function isIosApp(id = currentPlatform()): boolean {
  if (!isAppPlatform(id)) return false
  const system = operatingSystem()
  return system ? system === 'ios' : normalize(id) === 'app-ios'
}
