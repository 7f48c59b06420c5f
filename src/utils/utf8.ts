/** UTF-8 by hand: the mini-program and the native engines have neither TextEncoder nor TextDecoder. */

const REPLACEMENT_CHARACTER = 0xfffd
const LAST_CODE_POINT = 0x10ffff
/** By the number of continuation bytes: anything smaller is an overlong form. */
const SMALLEST_CODE_POINT = [0, 0x80, 0x800, 0x10000]
/** By the number of continuation bytes: the marker bits of the lead byte. */
const LEAD_MARKER = [0, 0xc0, 0xe0, 0xf0]
/** Code points are passed as arguments, and engines limit how many a call may have. */
const DECODE_BATCH = 4096

function isSurrogate(codePoint: number): boolean {
  return codePoint >= 0xd800 && codePoint <= 0xdfff
}

function continuationCountOf(codePoint: number): number {
  if (codePoint < 0x80) return 0
  if (codePoint < 0x800) return 1
  return codePoint < 0x10000 ? 2 : 3
}

/** The number of bytes that `encodeUtf8` would give. */
export function utf8Length(text: string): number {
  let length = 0
  for (let index = 0; index < text.length; index++) {
    const codePoint = text.codePointAt(index)!
    if (codePoint > 0xffff) index++
    length += continuationCountOf(codePoint) + 1
  }
  return length
}

/** A surrogate without its partner becomes U+FFFD. */
export function encodeUtf8(text: string): Uint8Array {
  const bytes = new Uint8Array(utf8Length(text))
  let length = 0
  for (const character of text) {
    const read = character.codePointAt(0)!
    const codePoint = isSurrogate(read) ? REPLACEMENT_CHARACTER : read
    const continuations = continuationCountOf(codePoint)
    bytes[length++] = LEAD_MARKER[continuations] | (codePoint >> (6 * continuations))
    for (let left = continuations - 1; left >= 0; left--) {
      bytes[length++] = 0x80 | ((codePoint >> (6 * left)) & 0x3f)
    }
  }
  return bytes
}

function continuationCountAfter(leadByte: number): number | null {
  if (leadByte < 0x80) return 0
  if (leadByte < 0xc2 || leadByte > 0xf4) return null
  if (leadByte < 0xe0) return 1
  return leadByte < 0xf0 ? 2 : 3
}

/** Null unless the bytes are well-formed UTF-8. A byte-order mark stays in the text. */
export function decodeUtf8(bytes: Uint8Array): string | null {
  let text = ''
  let batch: number[] = []
  let index = 0
  while (index < bytes.length) {
    const leadByte = bytes[index++]
    const continuations = continuationCountAfter(leadByte)
    if (continuations === null || index + continuations > bytes.length) return null

    let codePoint = leadByte - LEAD_MARKER[continuations]
    for (let left = continuations; left > 0; left--) {
      const byte = bytes[index++]
      if ((byte & 0xc0) !== 0x80) return null
      codePoint = (codePoint << 6) | (byte & 0x3f)
    }
    if (codePoint < SMALLEST_CODE_POINT[continuations] || codePoint > LAST_CODE_POINT) return null
    if (isSurrogate(codePoint)) return null

    batch.push(codePoint)
    if (batch.length === DECODE_BATCH) {
      text += String.fromCodePoint(...batch)
      batch = []
    }
  }
  return text + String.fromCodePoint(...batch)
}

/** As `decodeUtf8`, but a byte that belongs to no well-formed character becomes U+FFFD. */
export function decodeUtf8Loosely(bytes: Uint8Array): string {
  let text = ''
  for (let index = 0; index < bytes.length;) {
    const length = 1 + (continuationCountAfter(bytes[index]) ?? 0)
    const character = decodeUtf8(bytes.subarray(index, index + length))
    text += character ?? String.fromCodePoint(REPLACEMENT_CHARACTER)
    index += character === null ? 1 : length
  }
  return text
}
