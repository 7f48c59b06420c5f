import { computed } from 'vue'
import type { ColorTheme } from '@/components/colors/themeTokens'
import { useColorTheme } from '@/components/colors/useColorTheme'
import { isWeixinPlatform } from '@/platform/probes'

/** --muted-foreground, for the mini-program: it draws placeholders natively, where variables do not reach. */
const PlaceholderColors = { light: '#5f5f5f', dark: '#a8a8a8' }

/** The `placeholder-style` of a field outside the web. */
export function usePlaceholderStyle(ownTheme?: () => ColorTheme | undefined) {
  const appTheme = useColorTheme()
  return computed(
    () =>
      `color: ${isWeixinPlatform() ? PlaceholderColors[ownTheme?.() ?? appTheme.value] : 'var(--muted-foreground)'}`,
  )
}
