/*
 * Holds the text size in a ref that starts at 'md' and mirrors each accepted change to platform
 * storage, from which `restore` brings it back.
 */
import { defineStore } from 'pinia'
import { ref } from 'vue'
import { readStorage, writeStorage } from '@/platform/storage'

export type FontSize = 'sm' | 'md' | 'lg'

const STORAGE_KEY = 'mirt.ui.font-size'

function isFontSize(value: unknown): value is FontSize {
  return value === 'sm' || value === 'md' || value === 'lg'
}

/** Belongs to the device, not to the user: it stays when the account changes. */
export const useFontSizeStore = defineStore('font-size', () => {
  const fontSize = ref<FontSize>('md')

  function restore() {
    const stored = readStorage(STORAGE_KEY)
    // A missing or unknown value gives 'md', and storage is left as it is.
    fontSize.value = isFontSize(stored) ? stored : 'md'
  }

  function setFontSize(size: string) {
    if (!isFontSize(size)) return
    fontSize.value = size
    writeStorage(STORAGE_KEY, size)
  }

  return { fontSize, restore, setFontSize }
})
