import { themeTokens, type ColorTheme } from '@/components/colors/themeTokens'
import { ownValue } from '@/utils/values'
import { AppIcons, ThinIconNames } from './AppIcons'

const THIN_STROKE_WIDTH = 1.8

/** The data address of the drawing; an unknown name draws "close". */
export function iconArtwork(name: string, filled: boolean, strokeWidth: number): string {
  let key = name === 'pin' && filled ? 'pin-filled' : name
  if (strokeWidth === THIN_STROKE_WIDTH && ThinIconNames.includes(name)) key += '-thin'
  return ownValue(AppIcons, key) ?? AppIcons.close
}

function toneColors(theme: ColorTheme): Record<string, string> {
  const tokens = themeTokens(theme)
  const foreground = `var(--foreground, ${tokens.foreground})`
  const onPrimary = `var(--primary-foreground, ${tokens.primaryForeground})`
  return {
    success: '#10b981',
    light: '#ffffff',
    dark: '#111111',
    positive: 'var(--color-positive, #2f8f5b)',
    negative: 'var(--color-negative, #c84d55)',
    muted: `var(--muted-foreground, ${tokens.mutedForeground})`,
    foreground,
    ink: foreground,
    primary: `var(--primary, ${tokens.primary})`,
    'primary-foreground': onPrimary,
    'on-primary': onPrimary,
    destructive: `var(--destructive, ${tokens.destructive})`,
  }
}

// Worked out once, not for each of the hundreds of icons on a screen.
const ToneColors = { light: toneColors('light'), dark: toneColors('dark') }

/** Nothing for "inherit" and unknown tones: the icon then takes the colour of the text around it. */
export function iconColor(tone: string, theme: ColorTheme): string | undefined {
  return ownValue(ToneColors[theme], tone)
}

export function reducedTone(tone: string): string {
  return ['success', 'positive', 'negative', 'light'].includes(tone) ? tone : 'ink'
}
