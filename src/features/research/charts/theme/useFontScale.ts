import { getActivePinia } from 'pinia'
import { computed, type ComputedRef } from 'vue'
import { useFontSizeStore, type FontSize } from '@/stores/fontSize'

const FontScales: Record<FontSize, number> = { sm: 0.875, md: 1, lg: 1.125 }

/** The `--font-scale` of the style sheets, for text that they do not reach. */
export function useFontScale(): ComputedRef<number> {
  const store = getActivePinia() ? useFontSizeStore() : null
  return computed(() => FontScales[store?.fontSize ?? 'md'])
}

/** The rule by which the style sheets size their text. */
export const scaledFontSize = (size: number, fontScale: number) => size * fontScale + 1
