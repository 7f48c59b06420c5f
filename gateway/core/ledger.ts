import { fieldsOf, textField } from './body'
import { Refusal, type Call, type Method, type Routes } from './routes'

const REQUEST_ID = /^[\w.-]{1,160}$/

/** Remembers the first outcome of every request id, so that repeating a request does nothing twice. */
export class Ledger {
  private readonly outcomes = new Map<string, { target: string; reply: unknown }>()

  constructor(private readonly routes: Routes) {}

  /** Adds a route that acts once per request id. A refusal leaves nothing behind, so the id may come again. */
  addOnce(path: string, act: (call: Call, requestId: string) => unknown, method: Method = 'POST'): void {
    this.routes.add(method, path, call => {
      const requestId = textField(fieldsOf(call.body), 'request_id', REQUEST_ID)
      const key = `${call.user.id}:${requestId}`
      const target = JSON.stringify([method, path, call.params])
      const first = this.outcomes.get(key)
      if (first && first.target !== target) throw new Refusal(409, 'request_id_conflict', '请求编号已用于其他操作')
      if (first) return first.reply

      const reply = structuredClone(act(call, requestId))
      this.outcomes.set(key, { target, reply })
      return reply
    })
  }
}
