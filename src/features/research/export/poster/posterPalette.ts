/*
 * Gathers the poster's colours for a theme under the names the drawing uses. The two grounds are
 * fixed here; the rest come from the shared theme tokens and chart colours, so they change along
 * with those.
 */
import { chartPalette } from '@/components/colors/chartPalette'
import { themeTokens, type ColorTheme } from '@/components/colors/themeTokens'

export type SharePosterPalette = ReturnType<typeof posterPalette>

const Grounds = {
  light: { background: '#F4F4F5', cardAlt: '#FAFAFA' },
  dark: { background: '#111111', cardAlt: '#202020' },
}

export function posterPalette(theme: ColorTheme) {
  const { card, border, foreground, mutedForeground } = themeTokens(theme)
  const { axisLine, accent, up, down } = chartPalette(theme)
  return {
    ...Grounds[theme],
    card,
    border,
    text: foreground,
    muted: mutedForeground,
    grid: axisLine,
    accent,
    positive: up,
    negative: down,
  }
}
