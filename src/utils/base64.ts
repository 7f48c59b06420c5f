/** Base64 by hand: only the web has atob, and the platforms' own decoders let damaged input pass. */

const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/'
/** By character code; -1 for a character outside the alphabet. */
const SEXTETS = Int8Array.from({ length: 128 }, (_, code) => ALPHABET.indexOf(String.fromCharCode(code)))

function paddingLengthOf(text: string): number {
  if (text.endsWith('==')) return 2
  return text.endsWith('=') ? 1 : 0
}

/** Null unless the text is canonical: standard alphabet, padded, no blanks, leftover bits zero. */
export function decodeBase64(text: string): Uint8Array | null {
  if (text.length % 4 !== 0) return null

  const digitCount = text.length - paddingLengthOf(text)
  const bytes = new Uint8Array(Math.floor((digitCount * 6) / 8))
  let length = 0
  let bits = 0
  let bitCount = 0
  for (let index = 0; index < digitCount; index++) {
    const sextet = SEXTETS[text.charCodeAt(index)] ?? -1
    if (sextet < 0) return null
    bits = (bits << 6) | sextet
    bitCount += 6
    if (bitCount >= 8) {
      bitCount -= 8
      bytes[length++] = bits >> bitCount
      bits &= (1 << bitCount) - 1
    }
  }
  return bits === 0 ? bytes : null
}

/** The standard alphabet, padded. */
export function encodeBase64(bytes: Uint8Array): string {
  let text = ''
  for (let index = 0; index < bytes.length; index += 3) {
    const byteCount = Math.min(3, bytes.length - index)
    const bits = (bytes[index] << 16) | ((bytes[index + 1] ?? 0) << 8) | (bytes[index + 2] ?? 0)
    for (let digit = 0; digit < 4; digit++) {
      text += digit <= byteCount ? ALPHABET[(bits >> (18 - digit * 6)) & 63] : '='
    }
  }
  return text
}
