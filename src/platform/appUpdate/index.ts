/** Keeps the installed app current: a new package on Android, the update manager in WeChat. */
import { versionName } from '@/manifest.json'

export { createAndroidUpdateHost, provideUpdateServices, type AndroidUpdateHost } from './androidHost'
export { parseVersionCode, type AppUpdateDecision } from './decision'
export { checkAppUpdate, runApkUpdate, runAutoAppUpdate, runManualAppUpdate, type AppUpdateOutcome } from './flows'
export { registerMiniProgramUpdate } from './miniProgram'

/** The version of this build, for a device that reports none. */
export const AppVersionFallback: string = versionName
