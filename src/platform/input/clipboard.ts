import { attempt } from '@/utils/attempt'
import { isH5Platform, isWeixinPlatform } from '../probes'

interface Callbacks<Answer> {
  success(answer: Answer): void
  fail(): void
}

interface PrivacyInterface {
  getPrivacySetting?: (callbacks: Callbacks<{ needAuthorization?: boolean }>) => void
  requirePrivacyAuthorize?: (callbacks: Callbacks<unknown>) => void
}

declare const wx: PrivacyInterface | undefined

/** Runs a platform call: true when it succeeds with an answer that `accepts` takes, false when it fails or throws. */
function succeeds<Answer>(
  call: (callbacks: Callbacks<Answer>) => void,
  accepts: (answer: Answer) => boolean | Promise<boolean> = () => true,
): Promise<boolean> {
  return new Promise(resolve => {
    try {
      call({ success: answer => resolve(accepts(answer)), fail: () => resolve(false) })
    } catch {
      resolve(false)
    }
  })
}

/** Older versions of the framework do not pass WeChat's privacy calls on. */
function privacyInterface(): PrivacyInterface {
  const own = attempt(() => uni as unknown as PrivacyInterface)
  if (own?.getPrivacySetting || own?.requirePrivacyAuthorize) return own
  return attempt(() => wx) ?? {}
}

/** Whether the mini-program may write to the clipboard; asks the user when WeChat wants their consent first. */
async function ensureClipboardPrivacy(): Promise<boolean> {
  const privacy = privacyInterface()
  const readSetting = privacy.getPrivacySetting?.bind(privacy)
  const authorize = privacy.requirePrivacyAuthorize?.bind(privacy)
  if (!readSetting) return true

  return succeeds(readSetting, setting => {
    if (!setting?.needAuthorization) return true
    return authorize ? succeeds(authorize) : false
  })
}

/** The old way, and the only one on a page that is not served over https. */
function copyThroughTextArea(text: string): boolean {
  const focused = document.activeElement as HTMLElement | null
  const area = document.createElement('textarea')
  area.value = text
  area.readOnly = true
  area.style.cssText = 'position: fixed; top: 0; left: 0; opacity: 0'
  document.body.appendChild(area)
  try {
    area.select()
    area.setSelectionRange(0, text.length)
    return document.execCommand('copy')
  } finally {
    area.remove()
    focused?.focus({ preventScroll: true })
  }
}

async function copyInBrowser(text: string): Promise<boolean> {
  try {
    if (window.isSecureContext && navigator.clipboard) {
      await navigator.clipboard.writeText(text)
      return true
    }
  } catch {
    // A browser that refuses the new way, in a frame or without the permission, often still allows the old one.
  }
  return attempt(() => copyThroughTextArea(text)) ?? false
}

/** True when the text reached the clipboard. Never rejects and shows nothing: the caller tells the user. */
export async function copyText(text: string): Promise<boolean> {
  if (isH5Platform()) return copyInBrowser(text)
  if (isWeixinPlatform() && !(await ensureClipboardPrivacy())) return false
  return succeeds(callbacks => uni.setClipboardData({ data: text, showToast: false, ...callbacks }))
}
