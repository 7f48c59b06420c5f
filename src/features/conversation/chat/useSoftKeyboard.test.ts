// @vitest-environment jsdom
import { platform, usePlatform } from '@test/support/fakePlatform'
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, expect, it } from 'vitest'
import { defineComponent, nextTick, ref } from 'vue'
import { readWindowSize } from '@/components/layout/useViewport'
import { useSoftKeyboard } from './useSoftKeyboard'

enableAutoUnmount(afterEach)

async function typeOn(kind: Parameters<typeof usePlatform>[0]) {
  usePlatform(kind)
  let report!: (event: { height: number }) => void
  Object.assign(uni, { onKeyboardHeightChange: (listener: typeof report) => (report = listener) })

  async function resize(width: number, height: number) {
    platform.resizeWindow(width, height)
    readWindowSize()
    await nextTick()
  }

  await resize(390, 800)
  const isTyping = ref(false)
  const needs = { isShown: () => true, isTyping: () => isTyping.value, leaveField: () => (isTyping.value = false) }
  let keyboard!: ReturnType<typeof useSoftKeyboard>
  mount(defineComponent(() => ((keyboard = useSoftKeyboard(needs)), () => null)))

  isTyping.value = true
  await nextTick()
  report({ height: 300 })
  return { ...keyboard, isTyping, report, resize }
}

it.each([
  ['ios', 800, 0, 300],
  ['ios', 800, 34, 266],
  ['weixin', 700, 0, 200],
  ['android', 500, 0, 0],
] as const)(
  'on %s with a window of %i px left, %i of them at its edge, pads by %i px',
  async (kind, left, edge, inset) => {
    platform.windowInfo.safeAreaInsets.bottom = edge
    const { keyboardInset, resize } = await typeOn(kind)
    await resize(390, left)
    expect(keyboardInset.value).toBe(inset)
  },
)

it('leaves the field on a rotation and takes no height until it is used again', async () => {
  const { keyboardInset, isTyping, report, resize } = await typeOn('ios')
  await resize(800, 390)
  report({ height: 200 })
  expect([isTyping.value, keyboardInset.value]).toEqual([false, 0])
})
