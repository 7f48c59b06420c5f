import { defineStore } from 'pinia'
import { computed, ref, type ComputedRef } from 'vue'
import { readColorScheme, type ResolvedTheme } from '@/platform/screen/appearance'
import { readStorage, writeStorage } from '@/platform/storage'
import { applySystemTheme } from '@/platform/screen/systemBars'

export type { ResolvedTheme }
type ThemePreference = ResolvedTheme | 'system'

const STORAGE_KEY = 'mirt.ui.theme'

const PAGE_STYLES: Record<ResolvedTheme, string> = {
  dark: 'background-color: #090909; color: #f5f5f3;',
  light: 'background-color: #f5f5f3; color: #111111;',
}

function isThemePreference(value: unknown): value is ThemePreference {
  return value === 'light' || value === 'dark' || value === 'system'
}

export const useThemeStore = defineStore('theme', () => {
  // Light until the user chooses, also on a dark device.
  const preference = ref<ThemePreference>('light')
  const systemTheme = ref<ResolvedTheme>('light')
  const resolved = computed(() => (preference.value === 'system' ? systemTheme.value : preference.value))

  function apply() {
    applySystemTheme(resolved.value)
  }

  function restore() {
    const stored = readStorage(STORAGE_KEY)
    preference.value = isThemePreference(stored) ? stored : 'light'
    systemTheme.value = readColorScheme()
    apply()
  }

  function setPreference(choice: string) {
    if (!isThemePreference(choice)) return
    preference.value = choice
    writeStorage(STORAGE_KEY, choice)
    apply()
  }

  return { preference, systemTheme, resolved, apply, restore, setPreference }
})

/** The style of a page's own element, so that no wrong colour flashes before its screen paints. */
export function pageThemeStyle(): ComputedRef<string> {
  const theme = useThemeStore()
  return computed(() => PAGE_STYLES[theme.resolved])
}
