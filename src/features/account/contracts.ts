/** What the main screen and the account centre know of each other. */

export interface NextProfileProps {
  /** It is the current section. */
  active?: boolean
  /** The screen has no sections of its own to bring forward, so this and `requestVersion` change nothing. */
  initialSection?: string
  requestVersion?: number
  layoutWidth?: number
}

export interface NextNotificationCentreProps {
  open: boolean
  /** A dialog unless given. */
  presentation?: 'dialog' | 'page'
}

export interface NextNotificationCentreEvents {
  (event: 'close'): void
  /** Notifications were marked as read. */
  (event: 'changed'): void
}
