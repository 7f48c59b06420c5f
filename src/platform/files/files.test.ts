/*
 * Checks the decoding of Base64 data addresses and the naming of downloads, as plain input and
 * output without a device or a browser.
 */
import { randomBytes } from 'node:crypto'
import { describe, expect, it } from 'vitest'
import { decodeDataUrl } from './dataUrl'
import { exportFileName, urlExtension } from './fileNames'

describe('the bytes of a data address', () => {
  // Padding may be missing: the 7 digits of the third text hold 42 bits, which gives 5 whole
  // bytes.
  it.each([
    ['data:text/plain;base64,YWJj', 'abc'],
    ['YW\r\nJj ZA==', 'abcd'],
    ['YWJjZGU', 'abcde'],
    ['data:;base64,', ''],
  ])('%j', async (text, content) => expect(Buffer.from(await decodeDataUrl(text)).toString()).toBe(content))

  // The last text has its padding at character 65,536 and digits after it, which must be refused
  // even if a new piece starts there.
  it.each(['YW=j', 'YQ===', 'YW-j', `${'A'.repeat(65_535)}=AAAA`])('refuses damaged text %#', async text => {
    await expect(decodeDataUrl(text)).rejects.toThrow('文件编码无效')
  })

  it('joins its pieces rightly where line breaks shift them', async () => {
    // One byte more than a multiple of 3, so the text also ends in two padding signs.
    const bytes = randomBytes(300_001)
    const text = `data:;base64,${bytes.toString('base64').replace(/.{76}/g, '$&\n')}`
    expect(Buffer.from(await decodeDataUrl(text)).equals(bytes)).toBe(true)
  })
})

it.each([
  ['report.PDF', 'pdf'],
  ['a.tar.gz', 'gz'],
  ['x.csv?y=1', 'csv'],
  ['https://a.example/api/mobile/downloads/abc', ''],
])('the extension of %s is "%s"', (text, extension) => expect(urlExtension(text)).toBe(extension))

it.each([
  ['a/b:c', 'b_c.csv'],
  [' 年报\u007f.pdf ', '年报_.pdf'],
  ['..', undefined],
  ['folder\\', undefined],
])('keeps the download %j as %j', (fileName, kept) => expect(exportFileName(fileName, '/x.csv')).toBe(kept))
