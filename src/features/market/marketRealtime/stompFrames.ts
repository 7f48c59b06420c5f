/** The part of STOMP 1.2 that the market's broker speaks. */

export interface StompFrame {
  command: string
  headers: Map<string, string>
  body: string
}

export const HEART_BEAT = '\n'
export const HEART_BEAT_MS = 20_000

const Escapes: Record<string, string> = { '\\': '\\\\', '\n': '\\n', '\r': '\\r', ':': '\\c' }
const Escaped: Record<string, string> = { c: ':', n: '\n', r: '\r' }

/** A symbol may come from a link. NUL has no escape and would end the frame, so it is left out. */
function escapeStompHeader(text: string): string {
  return text
    .split('\0')
    .join('')
    .replace(/[\\\n\r:]/g, character => Escapes[character])
}

function unescapeStompHeader(text: string): string {
  return text.replace(/\\([^])/g, (_, character: string) => Escaped[character] ?? character)
}

const frameOf = (...lines: string[]) => `${lines.join('\n')}\n\n\0`

export function connectFrame(url: string): string {
  const [host] = url.replace(/^wss?:\/\//i, '').split(/[/:]/)
  return frameOf('CONNECT', 'accept-version:1.2', `host:${host}`, `heart-beat:${HEART_BEAT_MS},${HEART_BEAT_MS}`)
}

export function subscribeFrame(id: string, destination: string): string {
  return frameOf(
    'SUBSCRIBE',
    `id:${escapeStompHeader(id)}`,
    `destination:${escapeStompHeader(destination)}`,
    'ack:auto',
  )
}

export const unsubscribeFrame = (id: string) => frameOf('UNSUBSCRIBE', `id:${escapeStompHeader(id)}`)

function parseFrame(received: string): StompFrame {
  // Heart-beats may stand between frames.
  const text = received.replace(/^[\r\n]+/, '')
  const gap = /\r?\n\r?\n/.exec(text)
  const [command, ...lines] = text.slice(0, gap?.index).split(/\r?\n/)
  const headers = new Map<string, string>()
  for (const line of lines) {
    const colon = line.indexOf(':')
    if (colon > 0) headers.set(line.slice(0, colon), unescapeStompHeader(line.slice(colon + 1)))
  }
  return { command: command.trim(), headers, body: gap ? text.slice(gap.index + gap[0].length) : '' }
}

/** Takes the messages of one socket and answers the frames that each completes. */
export function createFrameReader() {
  let unfinished = ''
  return (message: string): StompFrame[] => {
    if (message === HEART_BEAT) return []
    const texts = (unfinished + message).split('\0')
    unfinished = texts.pop() ?? ''
    return texts.map(parseFrame)
  }
}
