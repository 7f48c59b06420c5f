/*
 * Offers the older canvas calls on top of the context that the newer canvas uses. A proxy turns
 * setter calls into plain assignments, and whatever must wait for the painting goes through
 * `inTurn`.
 */
import type { Page } from 'playwright-core'
import type { WeixinFiles } from '../weixinHost/files'

interface Context {
  [name: string]: unknown
  font: string
}

interface PictureCall {
  canvasId: string
  success(result: object): void
  fail(failure: object): void
}

interface Canvases {
  keyOf(selector: string, owner: unknown): number | undefined
  contextOf(key: number): Context
  /** Runs after all that has been painted so far. */
  inTurn<T>(step: () => Promise<T>): Promise<T>
}

/** WeChat's older canvas, which is asked for by name and whose values are set by calls such as `setFillStyle`. */
export function oldCanvasCalls(page: Page, files: WeixinFiles, { keyOf, contextOf, inTurn }: Canvases) {
  function createCanvasContext(id: string, owner: unknown) {
    const key = keyOf(`#${id}`, owner)
    // Keys start at 1, so a falsy key means that nothing was found.
    if (!key) return undefined
    const context = contextOf(key)
    const ownCalls: Record<string, unknown> = {
      setFontSize: (size: number) => void (context.font = `${size}px sans-serif`),
      // The steps were already recorded as they were made, so just the callback is left, which
      // runs once they are painted.
      draw: (_keeps: boolean, done?: () => void) => void inTurn(async () => done?.()),
    }
    return new Proxy(context, {
      get(_, name: string) {
        // `setFillStyle('red')` splits into `F` and `illStyle` and sets `fillStyle`. `ownCalls`
        // goes first, or `setFontSize` would set a property `fontSize`.
        const property = /^set([A-Z])(\w+)/.exec(String(name))
        if (name in ownCalls) return ownCalls[name]
        if (!property) return context[name]
        return (value: unknown) => void (context[property[1].toLowerCase() + property[2]] = value)
      },
    })
  }

  function canvasToTempFilePath({ canvasId, success, fail }: PictureCall, owner: unknown) {
    void inTurn(async () => {
      const key = keyOf(`#${canvasId}`, owner)
      const address = key && (await page.evaluate(key => window.view.pictureOf(key), key))
      if (!address) return fail({ errMsg: 'canvasToTempFilePath:fail no such canvas' })
      const tempFilePath = `wxfile://tmp/canvas-${files.disk.size}.png`
      // What follows the comma in a data address is the base64 text of the picture.
      files.disk.set(tempFilePath, Buffer.from(address.split(',')[1], 'base64'))
      success({ tempFilePath })
    })
  }

  return { createCanvasContext, canvasToTempFilePath }
}
