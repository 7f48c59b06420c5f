/** The MD5 digest of RFC 1321. The account service expects passwords in this form. */
import { encodeUtf8 } from './utf8'

const BLOCK_BYTES = 64
const LENGTH_BYTES = 8
const INITIAL_STATE = [0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476]
const SINES = Array.from({ length: 64 }, (_, step) => Math.floor(Math.abs(Math.sin(step + 1)) * 2 ** 32))

interface Round {
  mix(b: number, c: number, d: number): number
  wordAt(step: number): number
  shifts: number[]
}

const ROUNDS: Round[] = [
  { mix: (b, c, d) => (b & c) | (~b & d), wordAt: step => step, shifts: [7, 12, 17, 22] },
  { mix: (b, c, d) => (b & d) | (c & ~d), wordAt: step => 5 * step + 1, shifts: [5, 9, 14, 20] },
  { mix: (b, c, d) => b ^ c ^ d, wordAt: step => 3 * step + 5, shifts: [4, 11, 16, 23] },
  { mix: (b, c, d) => c ^ (b | ~d), wordAt: step => 7 * step, shifts: [6, 10, 15, 21] },
]

function rotateLeft(word: number, bits: number): number {
  return (word << bits) | (word >>> (32 - bits))
}

/** Compresses one block of 16 words into the four words of `state`, in place. */
function md5Block(state: number[], words: readonly number[]): void {
  let [a, b, c, d] = state
  for (let step = 0; step < 64; step++) {
    const round = ROUNDS[step >> 4]
    const sum = a + round.mix(b, c, d) + SINES[step] + words[round.wordAt(step) % 16]
    a = d
    d = c
    c = b
    b = (b + rotateLeft(sum, round.shifts[step % 4])) >>> 0
  }
  const results = [a, b, c, d]
  results.forEach((result, index) => (state[index] = (state[index] + result) >>> 0))
}

function padded(bytes: Uint8Array): DataView {
  const size = Math.ceil((bytes.length + 1 + LENGTH_BYTES) / BLOCK_BYTES) * BLOCK_BYTES
  const message = new Uint8Array(size)
  message.set(bytes)
  message[bytes.length] = 0x80

  const bits = bytes.length * 8
  const view = new DataView(message.buffer)
  view.setUint32(size - LENGTH_BYTES, bits >>> 0, true)
  view.setUint32(size - LENGTH_BYTES + 4, Math.floor(bits / 2 ** 32), true)
  return view
}

function lowestByteFirstHex(word: number): string {
  return [0, 8, 16, 24].map(shift => ((word >>> shift) & 0xff).toString(16).padStart(2, '0')).join('')
}

/** 32 lower-case hexadecimal digits: the digest of the text's UTF-8 bytes. */
export function md5Hex(text: string): string {
  const message = padded(encodeUtf8(text))
  const state = [...INITIAL_STATE]
  for (let offset = 0; offset < message.byteLength; offset += BLOCK_BYTES) {
    const words = Array.from({ length: 16 }, (_, index) => message.getUint32(offset + index * 4, true))
    md5Block(state, words)
  }
  return state.map(lowestByteFirstHex).join('')
}
