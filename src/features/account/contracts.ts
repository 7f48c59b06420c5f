/** What the main screen and the account centre know of each other. */

export interface NextProfileProps {
  /** Shown, and allowed to poll. */
  active?: boolean
  /** The section to bring forward; the empty text asks for none. */
  initialSection?: string
  /** A change applies `initialSection` again. */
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
