/*
 * Carries the app's requests, downloads and sockets over real connections to the gateway on this
 * machine, and brings the results back through the sandbox. An address first passes
 * `gatewayAddress`, which points it at the gateway's port or refuses it and notes it in
 * `foreignRequests`. Requests and downloads share `exchange` and `read`, and count as under way
 * until their reply settles. Sockets report through the listeners that the app registers.
 */
import { WebSocket } from 'ws'
import { TEST_HOST } from '../builds'
import type { OpenApp } from '../openApps'
import { answer, type Callbacks } from './callbacks'
import type { Sandbox } from './sandbox'

interface RequestCall extends Callbacks {
  url: string
  method?: string
  header?: Record<string, string>
  data?: string | ArrayBuffer | Record<string, string>
  dataType?: string
  responseType?: string
  timeout?: number
}

interface SocketCall extends Callbacks {
  url: string
  protocols?: string[]
  header?: Record<string, string>
}

interface DownloadCall extends Callbacks {
  url: string
  header?: Record<string, string>
}

type Listener = (event: object) => void

/**
 * Applies to a `request` that names no timeout; downloads have no timer here.
 */
const PLATFORM_TIMEOUT_MS = 60_000

/** WeChat's network calls, carried out for real against the app's gateway. Downloads go to `disk`. */
export function networkCalls(
  app: OpenApp,
  sandbox: Sandbox,
  disk: Map<string, Buffer>,
  onClose: (release: () => unknown) => void,
) {
  /** Like WeChat's list of allowed hosts, this lets nothing else through. */
  function gatewayAddress(call: Callbacks & { url: string }, name: string) {
    const url = new URL(call.url)
    // Setting `host` swaps name and port together, while scheme, path and query stay as the app
    // wrote them.
    if (url.hostname === TEST_HOST) return Object.assign(url, { host: `127.0.0.1:${app.gateway.port}` })
    app.foreignRequests.push(call.url)
    answer(sandbox, call, { errMsg: `${name}:fail url not in domain list` })
    return null
  }

  // The reply leaves the set whether it succeeds or fails, and its result or failure passes on to
  // the caller.
  function untilAnswered<Reply>(reply: Promise<Reply>) {
    app.callsUnderWay.add(reply)
    return reply.finally(() => app.callsUnderWay.delete(reply))
  }

  function request(call: RequestCall) {
    const url = gatewayAddress(call, 'request')
    if (!url) return { abort() {} }

    const control = new AbortController()
    // `fetch` rejects with the very value given to `abort`, here a plain string without `message`,
    // so the app reads `request:fail timeout`.
    const timer = sandbox.later(() => control.abort('timeout'), call.timeout ?? PLATFORM_TIMEOUT_MS)
    untilAnswered(exchange(url, call, control.signal))
      .then(reply => answer(sandbox, call, { errMsg: 'request:ok', ...reply }))
      .catch(failure => answer(sandbox, call, { errMsg: `request:fail ${failure.message ?? failure}` }))
      .finally(() => clearTimeout(timer))
    return { abort: () => control.abort('abort') }
  }

  function downloadFile(call: DownloadCall) {
    const url = gatewayAddress(call, 'downloadFile')
    const control = new AbortController()
    if (url) {
      // Asking for an array buffer makes `read` hand over the bytes untouched, where it would
      // otherwise decode them as text.
      untilAnswered(exchange(url, { ...call, responseType: 'arraybuffer' }, control.signal))
        .then(({ statusCode, data }) => {
          const tempFilePath = `wxfile://tmp/download-${disk.size}`
          disk.set(tempFilePath, Buffer.from(data))
          // Any HTTP status counts as a finished download: a 404 is answered as ok too, with its
          // body as the file.
          answer(sandbox, call, { errMsg: 'downloadFile:ok', statusCode, tempFilePath })
        })
        .catch(failure => answer(sandbox, call, { errMsg: `downloadFile:fail ${failure.message ?? failure}` }))
    }
    return { abort: () => control.abort('abort'), onProgressUpdate() {} }
  }

  function connectSocket(call: SocketCall) {
    const url = gatewayAddress(call, 'connectSocket')
    // For a refused address this is null. The app still gets a socket object, whose listeners stay
    // silent and whose `send` reports a failure.
    const socket = url && new WebSocket(url, call.protocols, { headers: call.header })
    // An "error" event without a listener is thrown by Node, so this one must be there even if the
    // app registers none.
    socket?.on('error', () => {})
    onClose(() => socket?.terminate())
    // Says that the call was accepted. The connection opens later, which the app learns through
    // `onOpen`.
    if (socket) answer(sandbox, call, { errMsg: 'connectSocket:ok' })

    const tell = (listener: Listener, event: object) => sandbox.enter(() => listener(event))
    return {
      onOpen: (listener: Listener) => socket?.on('open', () => tell(listener, { header: {} })),
      onMessage: (listener: Listener) => socket?.on('message', data => tell(listener, { data: String(data) })),
      onError: (listener: Listener) => socket?.on('error', error => tell(listener, { errMsg: error.message })),
      onClose: (listener: Listener) =>
        socket?.on('close', (code, reason) => tell(listener, { code, reason: String(reason) })),
      send(sending: Callbacks & { data: string }) {
        // Checked first because `send` of `ws` throws while the socket is still connecting.
        const isOpen = socket?.readyState === WebSocket.OPEN
        if (isOpen) socket.send(sending.data)
        answer(sandbox, sending, { errMsg: isOpen ? 'sendSocketMessage:ok' : 'sendSocketMessage:fail not connected' })
      },
      close(closing: Callbacks & { code?: number; reason?: string } = {}) {
        socket?.close(closing.code ?? 1000, closing.reason)
        answer(sandbox, closing, { errMsg: 'closeSocket:ok' })
      },
    }
  }

  // Loads nothing, but notes each address as a foreign request.
  function preloadAssets({ data }: { data: { src: string }[] }) {
    app.foreignRequests.push(...data.map(asset => asset.src))
  }

  return { request, downloadFile, connectSocket, preloadAssets }
}

async function exchange(url: URL, call: RequestCall, signal: AbortSignal) {
  const { method = 'GET', data } = call
  const isRaw = typeof data === 'string' || data instanceof ArrayBuffer
  // Fields of a GET go into the address and replace parameters of the same name: `{ page: '2' }`
  // turns `?page=1` into `?page=2`.
  if (method === 'GET' && !isRaw) {
    for (const [name, value] of Object.entries(data ?? {})) url.searchParams.set(name, value)
  }
  // Without data this is undefined, which sends no body. `fetch` refuses a GET that has one, hence
  // the check below.
  const body = isRaw ? data : JSON.stringify(data)
  const response = await fetch(url, { method, headers: call.header, body: method === 'GET' ? undefined : body, signal })
  return { statusCode: response.status, header: Object.fromEntries(response.headers), data: await read(response, call) }
}

async function read(response: Response, { responseType, dataType = 'json' }: RequestCall) {
  if (responseType === 'arraybuffer') return response.arrayBuffer()
  const text = await response.text()
  if (dataType !== 'json') return text
  // Text that is not JSON reaches the app as it came: `{"a":1}` becomes an object, `oops` stays a
  // string.
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}
