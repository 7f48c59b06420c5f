/** The platform's request and socket calls over real connections, for code that runs in Node. */
import { request as httpRequest } from 'node:http'
import { arrayBuffer, text } from 'node:stream/consumers'
import { isArrayBuffer } from 'node:util/types'
import WebSocket from 'ws'

/**
 * Success and fail exclude each other; for requests, complete follows either one with the same
 * object.
 */
interface Callbacks<Result> {
  success?(result: Result): void
  fail?(failure: { errMsg: string }): void
  complete?(outcome: unknown): void
}

interface RequestOptions extends Callbacks<{ statusCode: number; data: unknown; header: object }> {
  url: string
  method?: string
  header?: Record<string, string>
  data?: unknown
  timeout?: number
  responseType?: string
}

interface SocketOptions {
  url: string
  protocols?: string[]
  header?: Record<string, string>
}

const TEST_HOST = 'mirt.localhost'
/** Nothing listens here, so calls fail at once while no gateway runs. */
const CLOSED_PORT = 1

/**
 * The port is asked for at each call, so a gateway may start, stop or move after the network was
 * made.
 */
export function createFakeNetwork(gatewayPort: () => number | undefined) {
  function localAddress(address: string): URL {
    const url = new URL(address)
    url.host = `127.0.0.1:${(url.host === TEST_HOST && gatewayPort()) || CLOSED_PORT}`
    return url
  }

  function request(options: RequestOptions) {
    const { url, method = 'GET', header, data, timeout, responseType, success, fail, complete } = options
    const address = localAddress(url)
    // GET data joins whatever query the address already has: `{ page: 2 }` adds `page=2`. The body
    // then stays empty.
    if (method === 'GET') Object.entries(data ?? {}).forEach(([key, value]) => address.searchParams.append(key, value))
    const body = method === 'GET' ? '' : encoded(data)
    // Counts bytes and not characters, because a Chinese character takes three bytes in UTF-8.
    const headers = { ...header, 'content-length': Buffer.byteLength(body) }

    // Without a shared agent each call has a connection of its own, and none is kept alive for the
    // next.
    const call = httpRequest(address.href, { method, headers, timeout, agent: false })
    new Promise<{ statusCode: number; data: unknown; header: object }>((resolve, reject) => {
      // Node only reports a timeout and leaves the request running. Destroying it raises the error
      // that rejects the promise, so the caller gets `request:fail timeout`.
      call.on('timeout', () => call.destroy(new Error('timeout'))).on('error', reject)
      call.on('response', reply => {
        const content = responseType === 'arraybuffer' ? arrayBuffer(reply) : text(reply).then(parsed)
        // Settles only when the body has been read to its end; a connection that breaks halfway
        // counts as a failure. A status such as 500 is still a success here.
        content.then(data => resolve({ statusCode: reply.statusCode ?? 0, data, header: reply.headers }), reject)
      })
      call.end(body)
    }).then(
      reply => {
        success?.(reply)
        complete?.(reply)
      },
      (error: Error) => {
        const failure = { errMsg: `request:fail ${error.message}` }
        fail?.(failure)
        complete?.(failure)
      },
    )
    // Takes the same way as other errors and ends in `request:fail abort`. Once the reply has been
    // delivered it changes nothing, as a promise settles only once.
    return { abort: () => call.destroy(new Error('abort')) }
  }

  function connectSocket({ url, protocols, header }: SocketOptions) {
    const socket = new WebSocket(localAddress(url).href, protocols, { headers: header })
    // Without a listener of its own, an error after the app has let go of the socket would end the process.
    socket.on('error', () => {})
    return {
      onOpen: (listener: (event: object) => void) => socket.on('open', () => listener({})),
      // Text frames also arrive as bytes from `ws`, so they are turned back into strings; binary
      // ones are handed on as they are.
      onMessage: (listener: (event: { data: unknown }) => void) =>
        socket.on('message', (data, isBinary) => listener({ data: isBinary ? data : data.toString() })),
      onError: (listener: (event: object) => void) => socket.on('error', error => listener({ errMsg: error.message })),
      onClose: (listener: (event: object) => void) =>
        socket.on('close', (code, reason) => listener({ code, reason: reason.toString() })),
      send({ data, fail }: { data: string } & Callbacks<object>) {
        // Sending on a socket that is still connecting would throw in `ws`, so every state but
        // open is reported through fail.
        if (socket.readyState === WebSocket.OPEN) socket.send(data)
        else fail?.({ errMsg: 'sendSocketMessage:fail not open' })
      },
      close: ({ code }: { code?: number } = {}) => socket.close(code),
    }
  }

  return { request, connectSocket }
}

/**
 * Buffers and strings go out as they are, other values as JSON. `JSON.stringify` returns undefined
 * for undefined, which becomes an empty body.
 */
function encoded(data: unknown): string | Buffer {
  if (isArrayBuffer(data)) return Buffer.from(data)
  return typeof data === 'string' ? data : (JSON.stringify(data) ?? '')
}

/**
 * Text that is not valid JSON, including an empty body, is returned unchanged. A body of `12`
 * comes back as a number.
 */
function parsed(content: string): unknown {
  try {
    return JSON.parse(content)
  } catch {
    return content
  }
}
