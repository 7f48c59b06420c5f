import { attempt } from '@/utils/attempt'

function randomBytes(count: number): Uint8Array {
  const bytes = new Uint8Array(count)
  // Only the web has a cryptographic source that answers at once.
  return attempt(() => globalThis.crypto.getRandomValues(bytes)) ?? bytes.map(() => Math.random() * 256)
}

/** Version 4, in lower case. */
export function randomUuid(): string {
  const bytes = randomBytes(16)
  bytes[6] = (bytes[6] & 0x0f) | 0x40
  bytes[8] = (bytes[8] & 0x3f) | 0x80
  const digits = Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}
