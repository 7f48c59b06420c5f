import { createHash } from 'node:crypto'
import { expect, it } from 'vitest'
import { md5Hex } from './md5'

const aroundBlockEnds = [55, 56, 63, 64, 65, 200].map(length => 'x'.repeat(length))

it.each(['', 'Passw0rd!', '量化研究📈', 'a\ud83db\udc00', ...aroundBlockEnds])(
  'gives the standard digest of %j',
  text => {
    expect(md5Hex(text)).toBe(createHash('md5').update(text, 'utf8').digest('hex'))
  },
)
