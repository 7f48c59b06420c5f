/**
 * Carries the app's HTTP requests and sockets over the browser's fetch and WebSocket, and answers
 * through callbacks instead of promises. Both HTTP entry points end in one function, which differs
 * only in the body it is given. Binary data crosses as base64 text in either direction. Sockets
 * are kept by the app's own id, and their events go to one shared set of listeners, which must be
 * registered before a socket reports anything.
 */
interface NativeRequest {
  url: string
  method: string
  headers: Record<string, string>
  body?: string
  type?: string
  timeout?: number
}

type Done = (reply: object) => void

/**
 * A 404 is still a normal reply, with ok false and its status; a network failure or timeout gives
 * the status -1 and an errorMsg. A GET drops its body, because fetch rejects one that has it. A
 * timeout of 0 or none sets no limit.
 */
async function send(request: NativeRequest, body: BodyInit | undefined, done: Done) {
  const { url, method, headers, timeout } = request
  const reply = await fetch(url, {
    method,
    headers,
    body: method === 'GET' ? undefined : body,
    signal: timeout ? AbortSignal.timeout(timeout) : undefined,
  })
    .then(async response => ({
      ok: response.ok,
      status: response.status,
      headers: Object.fromEntries(response.headers),
      data: request.type === 'base64' ? toBase64(await response.arrayBuffer()) : await response.text(),
    }))
    .catch((failure: Error) => ({
      status: -1,
      errorMsg: failure.name === 'TimeoutError' ? 'timeout' : failure.message,
    }))
  done(reply)
}

/**
 * Each byte becomes one character with a code from 0 to 255, the range that btoa accepts.
 */
const toBase64 = (bytes: ArrayBuffer) => btoa(Array.from(new Uint8Array(bytes), b => String.fromCharCode(b)).join(''))
const fromBase64 = (text: string) => Uint8Array.from(atob(text), character => character.charCodeAt(0))

export const httpModule = {
  fetch: (request: NativeRequest, done: Done) => send(request, request.body, done),
  fetchWithArrayBuffer: (data: { base64: string }, request: NativeRequest, done: Done) =>
    send(request, fromBase64(data.base64), done),
}

const sockets = new Map<string, WebSocket>()
/**
 * One listener for each kind of event serves all sockets, and a later one replaces it; the id in
 * the reply tells the sockets apart.
 */
const report: Record<string, Done> = {}

/** A browser cannot add headers to a socket, so those of the app are dropped here. */
export const socketModule = {
  WebSocket({ id, url, protocol }: { id: string; url: string; protocol?: string }) {
    // "a,b" offers the subprotocols "a" and "b"; an empty list asks for none.
    const socket = new WebSocket(url, protocol ? protocol.split(',') : [])
    sockets.set(id, socket)
    socket.onopen = () => report.open({ id })
    socket.onmessage = ({ data }) => report.message({ id, data })
    socket.onerror = () => report.error({ id })
    socket.onclose = ({ code, reason }) => report.close({ id, code, reason })
  },
  send: ({ id, data }: { id: string; data: string }) => sockets.get(id)?.send(data),
  close: ({ id, args }: { id: string; args?: { code?: number; reason?: string } }) =>
    sockets.get(id)?.close(args?.code, args?.reason),
  onopen: (listener: Done) => (report.open = listener),
  onmessage: (listener: Done) => (report.message = listener),
  onerror: (listener: Done) => (report.error = listener),
  onclose: (listener: Done) => (report.close = listener),
}
