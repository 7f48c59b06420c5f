import type { HistoryFlyout } from './useHistoryFlyout'

/**
 * Lets mouse and keyboard open and close the flyout. Only the web has them: see the twin of this file.
 * `enter` opens it for someone who means to work in it, and takes the focus along.
 */
export function useFlyoutInput(flyout: HistoryFlyout): { enter(): void } {
  return { enter: flyout.open }
}
