/** One WebSocket, alike on all platforms. */

const NORMAL_CLOSURE = 1000
const ABNORMAL_CLOSURE = 1006

interface SocketRequest {
  url: string
  protocols?: string[]
  /** Browsers cannot send these; the other platforms do. */
  headers?: Record<string, string>
}

/** A socket ends once, with `onError` or with `onClose`. Nothing is reported after its end or after `close()`. */
export interface SocketListener {
  onOpen?(): void
  onMessage(data: string | ArrayBuffer): void
  /** May be called before `openSocket` returns, when the platform refuses the request itself. */
  onError(): void
  onClose(code: number): void
}

export interface Socket {
  /** `onFailure` is called when the platform refuses the text or reports that it was not sent. */
  send(text: string, onFailure: () => void): void
  close(): void
}

export function openSocket({ url, protocols, headers }: SocketRequest, listener: SocketListener): Socket {
  let hasEnded = false

  // Browsers follow an error with a close, the native app does not: only the first of the two counts.
  function end(report: () => void): void {
    if (hasEnded) return
    hasEnded = true
    report()
  }

  const fail = () => end(() => listener.onError())
  // The web build hands out no task for a request that it refuses.
  const task: UniApp.SocketTask | undefined = uni.connectSocket({ url, protocols, header: headers, fail })

  function close(): void {
    hasEnded = true
    try {
      task?.close({ code: NORMAL_CLOSURE, fail() {} })
    } catch {
      // It has closed already.
    }
  }

  task?.onOpen(() => {
    // WeChat cannot close a socket that is still connecting, and allows only five at once.
    if (hasEnded) close()
    else listener.onOpen?.()
  })
  task?.onMessage(({ data }) => {
    if (!hasEnded) listener.onMessage(data)
  })
  task?.onError(fail)
  task?.onClose(event => end(() => listener.onClose(Number(event?.code) || ABNORMAL_CLOSURE)))

  return {
    close,
    send(text, onFailure) {
      try {
        task?.send({ data: text, fail: onFailure })
      } catch {
        onFailure()
      }
    },
  }
}
