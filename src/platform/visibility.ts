import { ignore } from '@/utils/attempt'
import { onDocumentEvent } from './documentEvents'
import { isH5Platform } from './probes'

/**
 * Tells when the browser tab is hidden or shown again, and answers the function that ends this.
 * Elsewhere it never calls back: the page's show and hide hooks tell it there.
 */
export function onPageVisibilityChange(callback: (isVisible: boolean) => void): () => void {
  if (!isH5Platform()) return ignore
  return onDocumentEvent('visibilitychange', () => callback(document.visibilityState !== 'hidden'))
}
