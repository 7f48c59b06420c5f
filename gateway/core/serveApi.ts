/*
 * Turns an HTTP request into a router call and writes the result back, letting a planned fault
 * step in on the way. Each request other than OPTIONS is read to its end, logged and then offered
 * to faults.take. Depending on the fault, act runs at once, after a wait or not at all, and its
 * reply is sent, held back or cut off halfway. Inside act a Refusal becomes its own status and any
 * other error a 500, so the fault branches work with a finished Reply.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { buffer } from 'node:stream/consumers'
import type { Faults, LoggedRequest } from './faults'
import type { Router } from './router'
import { Bytes, Refusal } from './routes'

interface Reply {
  status: number
  content: Bytes
}

/** The development server of the web app is another origin. */
const CORS_HEADERS = {
  'access-control-allow-origin': '*',
  'access-control-allow-methods': 'GET, POST, PUT, PATCH, DELETE',
  'access-control-allow-headers': 'authorization, content-type, uid, x-poc-locale, zentrafol-auth',
}

export function serveApi(router: Router, faults: Faults, log: LoggedRequest[]) {
  async function act({ method, path, headers, body }: LoggedRequest, query: URLSearchParams): Promise<Reply> {
    try {
      // The await keeps a rejected handler inside this try; without it the promise itself would be
      // turned into JSON.
      return reply(200, await router.answer(method, path, { query, headers, body }))
    } catch (error) {
      if (error instanceof Refusal) return reply(error.status, refusalBody(error))
      console.error(`${method} ${path} failed`, error)
      return reply(500, { code: 'internal_error', message: 'Internal error' })
    }
  }

  return async (request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> => {
    // A preflight is answered before the log and the faults, so it uses up no planned fault.
    if (request.method === 'OPTIONS') return void response.writeHead(204, CORS_HEADERS).end()

    const call: LoggedRequest = {
      method: request.method ?? 'GET',
      path: url.pathname,
      query: Object.fromEntries(url.searchParams),
      headers: request.headers,
      body: parseBody(await buffer(request), request.headers['content-type']),
    }
    log.push(call)

    const fault = faults.take(call)
    // The router is not called. Of the two bytes of "{}" one goes out before the connection is
    // destroyed.
    if (fault?.kind === 'refuse-connection') return cutOff(response, reply(200, {}))
    if (fault?.kind === 'answer') {
      return send(
        response,
        reply(fault.status, typeof fault.body === 'string' ? new Bytes('text/plain', fault.body) : fault.body),
      )
    }
    if (fault?.kind === 'wait' && !fault.afterActing) await fault.until()
    const outcome = await act(call, url.searchParams)
    if (fault?.kind === 'wait' && fault.afterActing) await fault.until()
    if (fault?.kind === 'lose-reply') cutOff(response, outcome)
    else send(response, outcome)
  }
}

function refusalBody({ code, message, detail }: Refusal) {
  return detail ? { detail: { code, message, ...detail } } : { code, message }
}

/** What is not JSON stays bytes, which every handler that expects fields refuses. */
function parseBody(bytes: Buffer, contentType = ''): unknown {
  // An uploaded file stays bytes, even an empty one or one that holds JSON.
  if (contentType.startsWith('application/octet-stream')) return bytes
  // JSON.parse throws on an empty text, so without this a call with no body would yield an empty
  // Buffer instead of undefined.
  if (bytes.length === 0) return undefined
  try {
    return JSON.parse(bytes.toString())
  } catch {
    return bytes
  }
}

function reply(status: number, body: unknown): Reply {
  const content =
    body instanceof Bytes ? body : new Bytes('application/json; charset=utf-8', JSON.stringify(body ?? {}))
  return { status, content }
}

function writeHead(response: ServerResponse, { status, content }: Reply): void {
  response.writeHead(status, {
    ...CORS_HEADERS,
    'cache-control': 'no-store',
    'content-type': content.contentType,
    'content-length': Buffer.byteLength(content.data),
  })
}

function send(response: ServerResponse, outcome: Reply): void {
  writeHead(response, outcome)
  response.end(outcome.content.data)
}

/** The header and part of the body go out first: a browser repeats a request by itself when it is merely closed. */
function cutOff(response: ServerResponse, outcome: Reply): void {
  const bytes = Buffer.from(outcome.content.data)
  writeHead(response, outcome)
  // The header has promised the full length, so the client sees a broken reply: of 11 bytes, 5 are
  // sent. Destroying waits for the write callback, so that this part is handed over first.
  response.write(bytes.subarray(0, bytes.length >> 1), () => response.destroy())
}
