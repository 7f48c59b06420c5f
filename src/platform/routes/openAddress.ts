import { attempt } from '@/utils/attempt'
import { isAppPlatform, isH5Platform } from '../probes'

/**
 * Opens a web address outside the app: in the system browser, or on the web in a tab that cannot reach this one.
 * False where there is no such way, as in the mini-program; callers then offer the address as text.
 */
export function openAddress(address: string): boolean {
  const wasOpened = attempt(() => {
    if (isH5Platform()) window.open(address, '_blank', 'noopener')
    else if (isAppPlatform()) plus.runtime.openURL(address)
    else return false
    return true
  })
  return wasOpened ?? false
}
