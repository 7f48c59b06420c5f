/** How wide this device draws a text. A canvas cuts off what gets too little room, and fonts differ. */
import { attempt } from '@/utils/attempt'
import { isWeixinPlatform } from '../probes'

interface TextContext {
  font: string
  measureText(text: string): { width?: number }
}

declare const wx: {
  createOffscreenCanvas(settings: object): { getContext(kind: '2d'): TextContext }
}

const MEASURED_SIZE = 100
/** Wider than the digits of the usual fonts. */
const LATIN_EMS = 0.65

const known = new Map<string, number>()
let context: TextContext | null | undefined

function createContext(): TextContext | null {
  // #ifdef H5
  if (typeof document !== 'undefined') return document.createElement('canvas').getContext('2d')
  // #endif
  if (isWeixinPlatform()) return wx.createOffscreenCanvas({ type: '2d', width: 1, height: 1 }).getContext('2d')
  return uni.createCanvasContext('text-width')
}

/** Measured once, because natively each question waits for the view. */
function characterEms(character: string, fontFamily: string): number {
  const key = `${fontFamily}:${character}`
  if (!known.has(key)) {
    if (context === undefined) context = attempt(createContext) ?? null
    if (context) context.font = `${MEASURED_SIZE}px ${fontFamily}`
    const width = attempt(() => context?.measureText(character).width)
    // The native app answers 0 until its view is there.
    if (!width) return character > '\u2e7f' ? 1 : LATIN_EMS
    known.set(key, width / MEASURED_SIZE)
  }
  return known.get(key)!
}

/** In units of the font size. */
export function textEms(text: string, fontFamily: string): number {
  return Array.from(text).reduce((sum, character) => sum + characterEms(character, fontFamily), 0)
}
