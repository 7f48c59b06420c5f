import { cssColorToRgb, parseCssNumber } from '@/components/colors/cssColor'
import { clamp } from '@/utils/values'

const byteAt = (hexColor: string, index: number) => parseInt(hexColor.slice(1 + index * 2, 3 + index * 2), 16)

function hslToHex(color: string): string | undefined {
  const words =
    /^hsl\((.*)\)$/i
      .exec(color)?.[1]
      .trim()
      .split(/[\s,/]+/) ?? []
  const [hue, saturation, lightness] = [0, 1, 2].map(index => parseCssNumber(words[index] ?? '', 100))
  if (hue === null || saturation === null || lightness === null) return undefined

  const light = clamp(lightness / 100, 0, 1)
  const reach = clamp(saturation / 100, 0, 1) * Math.min(light, 1 - light)
  const channels = [0, 8, 4].map(shift => {
    const sector = (((shift + hue / 30) % 12) + 12) % 12
    return Math.round(255 * (light - reach * clamp(Math.min(sector - 3, 9 - sector), -1, 1)))
  })
  return `#${channels.map(channel => channel.toString(16).padStart(2, '0')).join('')}`
}

/** Rewrites the colour forms that the native canvas does not understand. */
export function canvasSafeColor(color: string): string {
  if (/^#[0-9a-f]{8}$/i.test(color)) {
    return `rgba(${byteAt(color, 0)},${byteAt(color, 1)},${byteAt(color, 2)},${byteAt(color, 3) / 255})`
  }
  if (/^hsl\(/i.test(color)) return hslToHex(color) ?? color
  if (/^oklch\(/i.test(color)) return cssColorToRgb(color) || color
  return color
}

/** `alpha` is two hexadecimal digits. Only a colour of the form #rrggbb can take them. */
export function withAlpha(color: string, alpha: string): string {
  return /^#[0-9a-f]{6}$/i.test(color) ? color + alpha : color
}

/** A plain record, because the chart host copies options and would strip an instance of its class. */
export function verticalGradient(topColor: string, bottomColor: string) {
  const colorStops = [
    { offset: 0, color: topColor },
    { offset: 1, color: bottomColor },
  ]
  return { type: 'linear', x: 0, y: 0, x2: 0, y2: 1, colorStops }
}

export const areaGradient = (color: string) => verticalGradient(withAlpha(color, '24'), withAlpha(color, '00'))

export const barGradient = (color: string) => verticalGradient(withAlpha(color, 'e6'), withAlpha(color, '24'))
