import { expect, it } from 'vitest'
import { decodeUtf8, encodeUtf8, utf8Length } from './utf8'

const fromHex = (hex: string) => new Uint8Array(Buffer.from(hex, 'hex'))

it.each([
  ['nothing', ''],
  ['the ends of every length', '\0\x7f\x80\u07ff\u0800\uffff\u{10000}\u{10ffff}'],
  ['a byte-order mark', '\ufeff沪深300'],
  ['more than one call can take as arguments', '涨📈'.repeat(200_000)],
])('encodes and decodes %s', (_name, text) => {
  const expected = Buffer.from(text)
  expect(expected.equals(encodeUtf8(text))).toBe(true)
  expect(utf8Length(text)).toBe(expected.length)
  expect(decodeUtf8(expected) === text).toBe(true)
})

it('writes U+FFFD for a lone surrogate and reads on normally', () => {
  expect(encodeUtf8('\ud83da\udc00\ud83d📈\ud83d')).toEqual(new Uint8Array(Buffer.from('\ufffda\ufffd\ufffd📈\ufffd')))
})

it.each(['80', 'c080', 'e09fbf', 'f08fbfbf', 'eda080', 'edbfbf', 'f4908080', 'f5808080', 'e6b2', 'e641aa'])(
  'refuses the bytes %s',
  hex => expect(decodeUtf8(fromHex(hex))).toBeNull(),
)
