/** Theme colours for code that draws where no style sheet reaches: charts, posters, generated HTML. */
import { cssColorToRgb } from './cssColor'

export type ColorTheme = 'light' | 'dark'

interface ThemeTokens {
  foreground: string
  mutedForeground: string
  card: string
  border: string
  primary: string
  primaryForeground: string
  destructive: string
}

const ThemeColorTokens: Readonly<Record<ColorTheme, Readonly<ThemeTokens>>> = {
  light: {
    foreground: 'oklch(.145 0 0)',
    mutedForeground: 'oklch(.556 0 0)',
    card: 'oklch(1 0 0)',
    border: 'oklch(.922 0 0)',
    primary: 'oklch(.205 0 0)',
    primaryForeground: 'oklch(.985 0 0)',
    destructive: 'oklch(.577 .245 27.325)',
  },
  dark: {
    foreground: 'oklch(.985 0 0)',
    mutedForeground: 'oklch(.708 0 0)',
    card: 'oklch(.205 0 0)',
    border: 'oklch(1 0 0 / 10%)',
    primary: 'oklch(.922 0 0)',
    primaryForeground: 'oklch(.205 0 0)',
    destructive: 'oklch(.704 .191 22.216)',
  },
}

/** Converts anew on every call: keep the result for as long as the theme stays. */
export function themeTokens(theme: ColorTheme): ThemeTokens {
  const colors = ThemeColorTokens[theme]
  return {
    foreground: cssColorToRgb(colors.foreground),
    mutedForeground: cssColorToRgb(colors.mutedForeground),
    card: cssColorToRgb(colors.card),
    border: cssColorToRgb(colors.border),
    primary: cssColorToRgb(colors.primary),
    primaryForeground: cssColorToRgb(colors.primaryForeground),
    destructive: cssColorToRgb(colors.destructive),
  }
}
