/*
 * Shows pictures and canvases inside their host elements. A picture is the background of an inner
 * div, while a detached image loads the same address to learn its size and to report load or
 * error. A canvas gets its content through `paint`, which replays one recorded step at a time.
 */
import type { CanvasStep, GradientRecord } from '../../weixinHost/canvas'
import { afterDrawing, appendNew, type BuiltIn, type Tell } from './builtIn'

/** By the documentation of the 2D canvas. */
const MAX_CANVAS_SIDE = 1365

const SIZE_BY_MODE: Record<string, string> = { aspectFit: 'contain', aspectFill: 'cover' }

export function createImage(host: HTMLElement, tell: Tell): BuiltIn {
  const picture = appendNew(host, 'div')
  // Width divided by height of the last loaded picture. It is 0 until the first load, and `fit`
  // does nothing so long.
  let ratio = 0

  function fit(mode: unknown) {
    if (!ratio) return
    // A picture of 400 by 200 has the ratio 2, so a host 300px wide becomes 150px high.
    if (mode === 'widthFix') host.style.height = `${host.offsetWidth / ratio}px`
    if (mode === 'heightFix') host.style.width = `${host.offsetHeight * ratio}px`
  }

  return {
    isLeaf: true,
    update({ src, mode }, changed) {
      // `fit` reads the host's size, which can change without a new `src`, so it runs on every
      // update.
      afterDrawing(() => fit(mode))
      if (!changed('src') || !src) return
      const url = String(src).replace(/^wxfile:\/\//, '/wxfile/')
      picture.style.backgroundImage = `url("${url}")`
      picture.style.backgroundSize = SIZE_BY_MODE[String(mode)] ?? '100% 100%'

      // A background fires no load event and tells no size, hence this second image.
      const loader = new Image()
      loader.onload = () => {
        ratio = loader.width / loader.height
        fit(mode)
        tell('load', { width: loader.width, height: loader.height })
      }
      loader.onerror = () => tell('error')
      loader.src = url
    },
  }
}

export const createCanvasElement = (host: HTMLElement): BuiltIn => ({ isLeaf: true, canvas: appendNew(host, 'canvas') })

const isGradient = (value: unknown): value is GradientRecord =>
  typeof value === 'object' && value !== null && 'gradient' in value

/** Repeats a step that the app has made on its own canvas. */
export function paint(canvas: HTMLCanvasElement, [kind, name, value]: CanvasStep) {
  const context = canvas.getContext('2d')!
  // Only the newer kind of canvas is given a size; the older has that of its element.
  if (kind !== 'size' && !canvas.hasAttribute('width')) {
    // Setting a size clears a canvas and resets its context. The attribute exists from then on, so
    // this happens once.
    canvas.width = canvas.clientWidth
    canvas.height = canvas.clientHeight
  }
  if (kind === 'size') {
    if (Number(value) > MAX_CANVAS_SIDE) window.notePlatformFault(`a canvas has the ${name} ${value}`)
    Reflect.set(canvas, name, value)
  } else if (kind === 'call') {
    const method = Reflect.get(context, name)
    if (typeof method === 'function') method.apply(context, value)
  } else if (isGradient(value)) {
    // A gradient can't be sent as JSON, so it comes as the method's name, its arguments and its
    // stops, and is rebuilt here.
    const gradient: CanvasGradient = Reflect.apply(context[value.gradient], context, value.args)
    for (const [offset, color] of value.stops) gradient.addColorStop(offset, color)
    Reflect.set(context, name, gradient)
  } else {
    Reflect.set(context, name, value)
  }
}
