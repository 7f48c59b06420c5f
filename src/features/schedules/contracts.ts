/** What the main screen and the schedules know of each other. */

export interface NextSchedulesEvents {
  /** The user asks for the conversation of an execution or of a delivery. */
  (event: 'openSession', sessionId: string): void
}
