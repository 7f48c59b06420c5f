import { getActivePinia } from 'pinia'
import { computed, type ComputedRef } from 'vue'
import { useThemeStore } from '@/stores/theme'
import type { ColorTheme } from './themeTokens'

/** The theme that is shown now; light for a component that is drawn where there is no store. */
export function useColorTheme(): ComputedRef<ColorTheme> {
  const store = getActivePinia() ? useThemeStore() : null
  return computed(() => store?.resolved ?? 'light')
}
