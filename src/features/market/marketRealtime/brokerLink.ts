/** One socket to the broker. Its buffer, timers and retries end with it, so none of them can touch the next socket. */
import { openSocket, type Socket } from '@/platform/network/socket'
import { attempt, ignore } from '@/utils/attempt'
import { decodeUtf8Loosely } from '@/utils/utf8'
import { connectFrame, createFrameReader, HEART_BEAT, HEART_BEAT_MS, type StompFrame } from './stompFrames'

/**
 * Runs from the creation of the link, so it covers opening the socket as well as the broker's
 * greeting.
 */
const CONNECTED_TIMEOUT_MS = 8000
const SEND_RETRY_MS = 200
/**
 * 30 retries at 200 ms give a frame about six seconds.
 */
const MAX_SEND_RETRIES = 30

interface LinkListener {
  onConnected(): void
  onMessage(frame: StompFrame): void
  /** Not after `close()`. */
  onLost(): void
}

export interface BrokerLink {
  /** One attempt. */
  sendMarketFrame(text: string): void
  sendFramesWithRetry(frames: readonly string[]): void
  close(): void
}

/** Null when the platform refuses to make the socket at all. */
export function openBrokerLink(url: string, listener: LinkListener): BrokerLink | null {
  // Holds the unfinished frame of this socket, so a cut frame cannot run into the first one of the
  // next socket.
  const readFrames = createFrameReader()
  const retryTimers: ReturnType<typeof setTimeout>[] = []
  let socket: Socket | undefined = undefined
  let isClosed = false
  let heartBeat: ReturnType<typeof setInterval> | undefined

  const connectedTimer = setTimeout(() => {
    console.warn('[market-ws] CONNECTED 未在 8s 内到达，主动重连')
    lose()
  }, CONNECTED_TIMEOUT_MS)

  function close() {
    isClosed = true
    clearTimeout(connectedTimer)
    clearInterval(heartBeat)
    retryTimers.forEach(timer => clearTimeout(timer))
    socket?.close()
  }

  // Closes first, so the timers are gone before the listener opens another link.
  function lose() {
    close()
    // While openSocket is still running there is no socket yet; such a failure is reported by the
    // null answer and not by onLost as well.
    if (socket) listener.onLost()
  }

  function sendMarketFrame(text: string) {
    socket?.send(text, ignore)
  }

  // Sends in order. Each frame that goes out starts the next with a fresh retry count.
  function sendFramesWithRetry(frames: readonly string[], retries = 0) {
    if (isClosed || frames.length === 0) return
    // A synchronous failure holds the later frames back; after an asynchronous one they have already been sent.
    let unsent = frames
    let hasFailed = false
    socket?.send(frames[0], () => {
      hasFailed = true
      if (isClosed || retries === MAX_SEND_RETRIES) return
      // `unsent` is read when the timer fires: the whole rest after a synchronous failure, this
      // one frame after a later one.
      retryTimers.push(setTimeout(() => sendFramesWithRetry(unsent, retries + 1), SEND_RETRY_MS))
    })
    if (hasFailed) return
    unsent = frames.slice(0, 1)
    sendFramesWithRetry(frames.slice(1))
  }

  function handle(frame: StompFrame) {
    // One message can hold several frames; if the listener closes the link during the first, the
    // others are dropped here.
    if (isClosed) return
    switch (frame.command) {
      case 'CONNECTED':
        clearTimeout(connectedTimer)
        // `??=` keeps a repeated CONNECTED from starting a second interval, which close() could
        // not clear.
        heartBeat ??= setInterval(() => sendMarketFrame(HEART_BEAT), HEART_BEAT_MS)
        return listener.onConnected()
      case 'MESSAGE':
        return listener.onMessage(frame)
      case 'ERROR':
        // Only logged: an ERROR frame does not end the link by itself.
        return console.warn('[market-ws] broker ERROR frame:', frame.headers.get('message') ?? frame.body.slice(0, 80))
    }
  }

  function receive(data: string | ArrayBuffer) {
    readFrames(typeof data === 'string' ? data : decodeUtf8Loosely(new Uint8Array(data))).forEach(handle)
  }

  const onOpen = () => sendFramesWithRetry([connectFrame(url)])
  socket = attempt(() => openSocket({ url }, { onOpen, onMessage: receive, onError: lose, onClose: lose }))
  // A failure during openSocket may already have closed the link, so having a socket is not
  // enough.
  if (socket && !isClosed) return { sendMarketFrame, sendFramesWithRetry, close }
  close()
  return null
}
