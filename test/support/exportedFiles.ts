/** Reads what the app exports with readers that share no code with it. */
import jsQR from 'jsqr'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import type { Page } from 'playwright-core'

/** The text of each page, without blanks. */
export async function pdfPageTexts(bytes: Uint8Array): Promise<string[]> {
  // Without the character maps the Chinese is missing.
  const document = await getDocument({
    data: new Uint8Array(bytes),
    cMapUrl: 'node_modules/pdfjs-dist/cmaps/',
    standardFontDataUrl: 'node_modules/pdfjs-dist/standard_fonts/',
    verbosity: 0,
  }).promise
  const texts: string[] = []
  for (let page = 1; page <= document.numPages; page++) {
    const { items } = await (await document.getPage(page)).getTextContent()
    texts.push(items.map(item => ('str' in item ? item.str.replace(/\s/g, '') : '')).join(''))
  }
  await document.destroy()
  return texts
}

/** The size of a PNG picture and the text of the QR code in it. The page lends its image decoder. */
export async function readPoster(page: Page, png: Buffer) {
  const { width, height, base64 } = await page.evaluate(async file => {
    const picture = await createImageBitmap(new Blob([Uint8Array.from(atob(file), byte => byte.charCodeAt(0))]))
    const { width, height } = picture
    const context = new OffscreenCanvas(width, height).getContext('2d')!
    context.drawImage(picture, 0, 0)
    const pixels = Array.from(context.getImageData(0, 0, width, height).data, byte => String.fromCharCode(byte))
    return { width, height, base64: btoa(pixels.join('')) }
  }, png.toString('base64'))
  const link = jsQR(new Uint8ClampedArray(Buffer.from(base64, 'base64')), width, height)?.data
  return { width, height, link }
}
