/*
 * Checks that a chosen font size outlives a restart, which a second store on a fresh Pinia
 * imitates: only platform storage links the two.
 */
import { platform } from '@test/support/fakePlatform'
import { createPinia } from 'pinia'
import { expect, it } from 'vitest'
import { useFontSizeStore } from './fontSize'

function sizeAfterRestart() {
  const store = useFontSizeStore(createPinia())
  store.restore()
  return store.fontSize
}

it('keeps a known size across a restart', () => {
  const store = useFontSizeStore(createPinia())
  store.setFontSize('lg')
  // Not a known size, so the call is ignored and 'lg' stays.
  store.setFontSize('xl')
  expect([store.fontSize, sizeAfterRestart()]).toEqual(['lg', 'lg'])
})

it('starts with the middle size when an unknown one is stored', () => {
  platform.storage.set('mirt.ui.font-size', 'xl')
  expect(sizeAfterRestart()).toBe('md')
})
