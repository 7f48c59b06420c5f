/** In maintenance a server greets and hangs up at once. A phone in a train holds most connections for longer. */
const BRIEF_MS = 5000

/** Counts the failures of a connection, so that the client waits longer from one to the next. */
export class Retries {
  /** Since the server last greeted. */
  count = 0
  private briefConnections = 0
  private connectedAt: number | undefined

  noteConnected(): void {
    this.count = 0
    this.connectedAt = Date.now()
  }

  /** Answers how many failures came before this one. Brief connections in a row count too. */
  noteFailure(): number {
    if (this.connectedAt !== undefined) {
      if (Date.now() - this.connectedAt >= BRIEF_MS) this.briefConnections = 0
      this.count = this.briefConnections++
      this.connectedAt = undefined
    }
    return this.count++
  }
}
