import { decodeBase64 } from '@/utils/base64'
import { workInSlices } from '@/utils/slices'

const DIGITS_THEN_PADDING = /^([A-Za-z0-9+/]*)(=*)$/
const invalidEncoding = () => new Error('文件编码无效')

/** The bytes of a Base64 data address. In pieces: a 50 MiB file is a text of 67 million characters. */
export async function decodeDataUrl(text: string): Promise<ArrayBuffer> {
  const start = text.startsWith('data:') ? text.indexOf(',') + 1 : 0
  // Exact unless the text holds blanks, which spares a copy at the end.
  const digitCount = text.length - start - (/=*$/.exec(text.slice(-2))?.[0].length ?? 0)
  const bytes = new Uint8Array(Math.floor((digitCount * 6) / 8))
  let length = 0
  let waitingDigits = ''
  let paddingLength = 0

  function append(digits: string): void {
    const whole = decodeBase64(digits.padEnd(Math.ceil(digits.length / 4) * 4, 'A'))
    if (!whole) throw invalidEncoding()
    const decoded = whole.subarray(0, Math.floor((digits.length * 6) / 8))
    bytes.set(decoded, length)
    length += decoded.length
  }

  await workInSlices(text.length - start, (from, to) => {
    const match = DIGITS_THEN_PADDING.exec(text.slice(start + from, start + to).replace(/\s+/g, ''))
    if (!match || (paddingLength > 0 && match[1] !== '')) throw invalidEncoding()
    paddingLength += match[2].length

    const digits = waitingDigits + match[1]
    const inWholeGroups = digits.length - (digits.length % 4)
    append(digits.slice(0, inWholeGroups))
    waitingDigits = digits.slice(inWholeGroups)
  })
  if (paddingLength > 2) throw invalidEncoding()
  append(waitingDigits)

  return length === bytes.length ? bytes.buffer : bytes.buffer.slice(0, length)
}
