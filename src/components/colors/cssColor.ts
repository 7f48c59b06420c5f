/** Turns CSS colour texts into the plain rgb() form that every canvas accepts. */
import { clamp } from '@/utils/values'

/**
 * Red, green and blue in linear light. A channel below 0 or above 1 means that sRGB cannot show
 * the colour.
 */
type Channels = [number, number, number]

/**
 * Tied to the start only, so a unit may follow: "27.5deg" yields 27.5. The exponent is matched in
 * lower case, which is why the callers lower the text first.
 */
const LEADING_NUMBER = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?/
const HEX_COLOR = /^#([0-9a-f]{3,4}|[0-9a-f]{6}|[0-9a-f]{8})$/i
/**
 * Each round halves the interval, so 24 rounds narrow a chroma of 0.4 down to about 0.00000002.
 */
const BISECTION_ROUNDS = 24

function leadingNumber(text: string): number | null {
  const value = Number(LEADING_NUMBER.exec(text)?.[0])
  // Text without a leading number has become NaN here, and one such as "1e999" Infinity; both give
  // null.
  return Number.isFinite(value) ? value : null
}

/** Reads a number or a percentage, of which 100% is `full`. */
export function parseCssNumber(text: string, full: number): number | null {
  const word = text.trim().toLowerCase()
  if (word === 'none') return 0
  const value = leadingNumber(word)
  if (value === null) return null
  // With `full` at 255, "50%" gives 127.5 and "50" stays 50. Nothing is limited here, so callers
  // clamp.
  return word.endsWith('%') ? (value * full) / 100 : value
}

/**
 * A missing alpha means opaque, while an unreadable one gives null and makes the whole colour
 * unreadable.
 */
function parseCssAlpha(text?: string): number | null {
  if (text === undefined) return 1
  const alpha = parseCssNumber(text, 1)
  return alpha === null ? null : clamp(alpha, 0, 1)
}

/** The one form in which colours are passed on. Callers compare these texts, so the blanks matter. */
function rgbText(r: number, g: number, b: number, alpha = 1): string {
  const channels = [r, g, b].map(channel => Math.round(clamp(channel, 0, 255))).join(', ')
  if (alpha >= 1) return `rgb(${channels})`
  // Number() drops the zeros that toFixed() pads with: 0.1 is written as 0.1, not 0.100000.
  return `rgba(${channels}, ${Number(clamp(alpha, 0, 1).toFixed(6))})`
}

function parseHueRadians(text: string): number | null {
  const word = text.toLowerCase()
  if (word === 'none') return 0
  const value = leadingNumber(word)
  if (value === null) return null
  if (word.endsWith('turn')) return value * 2 * Math.PI
  // Must be tested before "rad", with which "grad" ends as well.
  if (word.endsWith('grad')) return (value * Math.PI) / 200
  if (word.endsWith('rad')) return value
  return (value * Math.PI) / 180
}

/**
 * Hue and chroma become the two colour axes, and the cubes of three mixed values are weighted into
 * channels. Each row of weights adds up to 1, so a grey gets three equal channels: lightness 0.5
 * without chroma gives 0.125 for each.
 */
function oklchToLinearRgb(lightness: number, chroma: number, hueRadians: number): Channels {
  const a = chroma * Math.cos(hueRadians)
  const b = chroma * Math.sin(hueRadians)
  const long = (lightness + 0.3963377774 * a + 0.2158037573 * b) ** 3
  const medium = (lightness - 0.1055613458 * a - 0.0638541728 * b) ** 3
  const short = (lightness - 0.0894841775 * a - 1.291485548 * b) ** 3
  return [
    4.0767416621 * long - 3.3077115913 * medium + 0.2309699292 * short,
    -1.2684380046 * long + 2.6097574011 * medium - 0.3413193965 * short,
    -0.0041960863 * long - 0.7034186147 * medium + 1.707614701 * short,
  ]
}

/** Gives up chroma until sRGB can show the colour. Clipping the channels instead would shift its hue. */
function displayableChroma(lightness: number, chroma: number, hueRadians: number): number {
  const fits = (candidate: number) =>
    oklchToLinearRgb(lightness, candidate, hueRadians).every(channel => channel >= 0 && channel <= 1)
  if (fits(chroma)) return chroma

  // Grey is the fallback and is not tested: without chroma each channel is the cube of the
  // lightness, which the caller has limited to 0 to 1.
  let low = 0
  let high = chroma
  for (let round = 0; round < BISECTION_ROUNDS; round++) {
    const middle = (low + high) / 2
    if (fits(middle)) low = middle
    else high = middle
  }
  // The lower end is the last chroma that fitted; the upper end is one that did not.
  return low
}

function encodeSrgb(linear: number): number {
  // Rounding can leave a channel just outside the range, and a negative one would turn into NaN
  // under the fractional power. Linear 0.125 comes out as about 99.
  const value = clamp(linear, 0, 1)
  return 255 * (value <= 0.0031308 ? 12.92 * value : 1.055 * value ** (1 / 2.4) - 0.055)
}

/** Splits "name(components / alpha)"; null when the text is not a call of that function. */
function splitColorFunction(text: string, pattern: RegExp): { components: string; alpha?: string } | null {
  const parts = pattern.exec(text)?.[1].split('/')
  if (!parts || parts.length > 2) return null
  return { components: parts[0].trim(), alpha: parts[1] }
}

export function oklchToRgb(text: string): string | null {
  const call = splitColorFunction(text, /^oklch\((.*)\)$/is)
  // The components were trimmed before, as a leading blank would add an empty item and spoil the
  // count.
  const components = call?.components.split(/\s+/)
  if (!call || components?.length !== 3) return null

  const givenLightness = parseCssNumber(components[0], 1)
  const givenChroma = parseCssNumber(components[1], 0.4)
  const hue = parseHueRadians(components[2])
  const alpha = parseCssAlpha(call.alpha)
  if (givenLightness === null || givenChroma === null || hue === null || alpha === null) return null

  // Has to precede the search for a chroma, which relies on a lightness from 0 to 1.
  const lightness = clamp(givenLightness, 0, 1)
  const chroma = displayableChroma(lightness, Math.max(0, givenChroma), hue)
  const [r, g, b] = oklchToLinearRgb(lightness, chroma, hue).map(encodeSrgb)
  return rgbText(r, g, b, alpha)
}

function hexToRgb(text: string): string | null {
  const digits = HEX_COLOR.exec(text)?.[1]
  if (!digits) return null
  // Short forms double each digit: "1af" becomes "11aaff", and four digits become eight, the last
  // pair being alpha. A final pair of 80 is 128 / 255, written as 0.501961.
  const pairs = digits.length <= 4 ? digits.replace(/./g, '$&$&') : digits
  const byteAt = (index: number) => parseInt(pairs.slice(index * 2, index * 2 + 2), 16)
  return rgbText(byteAt(0), byteAt(1), byteAt(2), pairs.length === 8 ? byteAt(3) / 255 : 1)
}

function normalizeRgb(text: string): string | null {
  const call = splitColorFunction(text, /^rgba?\((.*)\)$/is)
  if (!call) return null

  const hasCommas = call.components.includes(',')
  const items = call.components.split(hasCommas ? ',' : /\s+/)
  // Takes the fourth item off the list, so that the check below counts colour channels alone.
  const commaAlpha = hasCommas && items.length === 4 ? items.pop() : undefined
  if (items.length !== 3 || (commaAlpha !== undefined && call.alpha !== undefined)) return null

  const [r, g, b] = items.map(item => parseCssNumber(item, 255))
  const alpha = parseCssAlpha(call.alpha ?? commaAlpha)
  if (r === null || g === null || b === null || alpha === null) return null
  return rgbText(r, g, b, alpha)
}

/** Reads hexadecimal, rgb(), rgba(), oklch() and "transparent"; anything else gives the empty text. */
export function cssColorToRgb(text: string): string {
  const color = text.trim()
  if (color.toLowerCase() === 'transparent') return rgbText(0, 0, 0, 0)
  // A reader answers null for a form that is not its own, which passes the text on to the next.
  return hexToRgb(color) ?? normalizeRgb(color) ?? oklchToRgb(color) ?? ''
}
