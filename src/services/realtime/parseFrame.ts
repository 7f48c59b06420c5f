/*
 * Turns a raw socket message into one typed frame, so that the connection only has to switch on
 * its type. The size is checked first, then the JSON, then the fields that the type needs. Input
 * that fails a check also comes back as a frame, and the connection decides whether that frame is
 * ignored or ends it.
 */
import { decodeBase64 } from '@/utils/base64'
import { utf8Length } from '@/utils/utf8'
import { isRecord, textOf, type UnknownRecord } from '@/utils/values'

export const CHUNK_BYTES = 32_768
const MAX_FRAME_BYTES = 2_097_152
/**
 * Base64 writes 3 bytes as 4 characters, so a full chunk takes ceil(32,768 / 3) * 4 = 43,692
 * characters.
 */
const MAX_CHUNK_TEXT_LENGTH = Math.ceil(CHUNK_BYTES / 3) * 4
const BLOB_ID = /^[A-Za-z0-9_-]{1,128}$/
const PROTOCOL_VERSION = 2

export interface EventFrame {
  type: 'event'
  channel: string
  event: string
  data: UnknownRecord
}

export interface ErrorFrame {
  type: 'error'
  code: string
  message: string
  channel: string
}

export type BlobFrame =
  | { type: 'blob.begin'; id: string; bytes: number }
  | { type: 'blob.chunk'; id: string; index: number; data: Uint8Array }
  | { type: 'blob.end'; id: string }
  | { type: 'blob.invalid' }

export type Frame =
  | EventFrame
  | ErrorFrame
  | BlobFrame
  | { type: 'hello'; speaksOurProtocol: boolean }
  | { type: 'pong' }
  /** A frame that this client has no use for. */
  | { type: 'unknown' }
  /** JSON that is no object, and so no frame at all. */
  | { type: 'noise' }
  /** Too large, or not JSON. */
  | { type: 'malformed' }

function isTooLarge(text: string): boolean {
  // A UTF-16 unit takes one to three bytes, so most texts need no counting.
  if (text.length * 3 <= MAX_FRAME_BYTES) return false
  // A unit takes at least one byte, so a length above the limit settles it too. Only lengths from
  // 699,051 to 2,097,152 are counted.
  return text.length > MAX_FRAME_BYTES || utf8Length(text) > MAX_FRAME_BYTES
}

function parseBlobFrame({ type, id, bytes, total, index, data }: UnknownRecord): BlobFrame {
  if (typeof id !== 'string' || !BLOB_ID.test(id)) return { type: 'blob.invalid' }

  if (type === 'blob.begin' && typeof bytes === 'number' && Number.isInteger(bytes)) {
    // The announced total must fit the size: 70,000 bytes need ceil(70,000 / 32,768) = 3 chunks.
    const isPlausible = bytes >= 1 && bytes <= MAX_FRAME_BYTES && total === Math.ceil(bytes / CHUNK_BYTES)
    if (isPlausible) return { type, id, bytes }
  }
  if (type === 'blob.chunk' && typeof index === 'number' && typeof data === 'string') {
    // The length is tested before decoding, so an overlong text is refused without the work of
    // decoding it.
    const decoded = data.length <= MAX_CHUNK_TEXT_LENGTH && decodeBase64(data)
    if (decoded) return { type, id, index, data: decoded }
  }
  // A begin or chunk that did not pass its checks above ends here as invalid, as does any other
  // blob type.
  return type === 'blob.end' ? { type, id } : { type: 'blob.invalid' }
}

function parseObject(frame: UnknownRecord): Frame {
  const { type, channel, data } = frame
  switch (type) {
    case 'event':
      // Such an event is unknown rather than malformed, which would stop the client for good.
      if (typeof channel !== 'string' || !isRecord(data)) return { type: 'unknown' }
      return { type, channel, event: textOf(frame.event) ?? '', data }
    case 'hello':
      return { type, speaksOurProtocol: frame.protocol === PROTOCOL_VERSION }
    case 'pong':
      return { type }
    case 'error':
      return {
        type,
        code: textOf(frame.code) ?? '',
        message: textOf(frame.message) ?? '实时订阅失败',
        channel: textOf(channel) ?? '',
      }
    default:
      return textOf(type)?.startsWith('blob.') ? parseBlobFrame(frame) : { type: 'unknown' }
  }
}

/** The door for everything that the socket delivers. */
export function parseFrame(message: string | ArrayBuffer): Frame {
  if (typeof message !== 'string') return { type: 'unknown' }
  if (isTooLarge(message)) return { type: 'malformed' }

  let parsed: unknown
  try {
    parsed = JSON.parse(message)
  } catch {
    return { type: 'malformed' }
  }
  return isRecord(parsed) ? parseObject(parsed) : { type: 'noise' }
}
