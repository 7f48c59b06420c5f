import { expect, it } from 'vitest'
import { decodeBase64 } from './base64'

it.each([0, 1, 2, 3, 256])('decodes %i bytes', length => {
  const bytes = Uint8Array.from({ length }, (_, index) => 255 - index)
  expect(decodeBase64(Buffer.from(bytes).toString('base64'))).toEqual(bytes)
})

it.each(['QQ', 'QR==', 'QUJ=', 'A===', '====', 'QQ==QUJD', 'QU-_', 'QUJ\n', 'QUJ沪'])('refuses %j', text => {
  expect(decodeBase64(text)).toBeNull()
})
