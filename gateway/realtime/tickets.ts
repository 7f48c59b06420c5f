import { randomUUID } from 'node:crypto'

const TICKET_LIFETIME_MS = 60_000

/** Browsers cannot send headers with an upgrade, so a short-lived ticket stands for the access token, once. */
export function createTickets() {
  const tokens = new Map<string, string>()

  return {
    issue(token: string): string {
      const ticket = randomUUID()
      tokens.set(ticket, token)
      setTimeout(() => tokens.delete(ticket), TICKET_LIFETIME_MS).unref()
      return ticket
    },

    redeem(ticket: string): string | undefined {
      const token = tokens.get(ticket)
      tokens.delete(ticket)
      return token
    },
  }
}
