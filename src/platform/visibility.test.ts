// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { usePlatform } from '@test/support/fakePlatform'
import { onPageVisibilityChange } from './visibility'

function turnDocument(state: DocumentVisibilityState) {
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(state)
  document.dispatchEvent(new Event('visibilitychange'))
}

it.each([
  ['web', [false, true]],
  ['weixin', []],
] as const)('on %s the document is heard as %j until the subscription ends', (kind, expected) => {
  usePlatform(kind)
  const heard: boolean[] = []
  const stop = onPageVisibilityChange(isVisible => heard.push(isVisible))
  turnDocument('hidden')
  turnDocument('visible')
  stop()
  turnDocument('hidden')
  expect(heard).toEqual(expected)
})
