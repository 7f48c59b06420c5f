import type { Locator } from 'playwright-core'

/** How many pixels of the canvas inside `box` have about this red, green and blue. A blank chart reports no error. */
export function countPixels(box: Locator, color: number[]): Promise<number> {
  return box.evaluate((element, wanted) => {
    const canvas = element.querySelector('canvas')
    if (!canvas?.width) return 0
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
    let count = 0
    for (let at = 0; at < data.length; at += 4) {
      if (data[at + 3] > 200 && wanted.every((value, channel) => Math.abs(data[at + channel] - value) < 6)) count++
    }
    return count
  }, color)
}
