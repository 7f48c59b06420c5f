// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { effectScope, nextTick, reactive } from 'vue'
import { platform } from '@test/support/fakePlatform'
import AppResizeHandle from '@/components/controls/AppResizeHandle.vue'
import { layoutRecordFrom } from './layoutRecord'
import NextWorkbenchDivider from './NextWorkbenchDivider.vue'
import { clampNavigatorWidth, DefaultPaneWeights, distributePaneHeights, perPane, resizePaneWeights } from './paneSizes'
import { useWorkbenchLayout } from './useWorkbenchLayout'

// Runs even when a test fails halfway, so fake timers can't leak from the scope test into the ones
// after it.
afterEach(() => void vi.useRealTimers())

describe('sizes', () => {
  // The column leaves 166 px of the available width free: 600 - 166 = 434 caps the request for
  // 900. The 160 px minimum yields to that cap, so 300 px leave 134 and 100 px leave 0 rather than
  // a negative width. NaN falls back to 200.
  it.each([
    [900, 600, 434],
    [100, 600, 160],
    [200, 300, 134],
    [200, 100, 0],
    [NaN, 1000, 200],
  ])('a column of %d px in %d px is %d px wide', (width, available, expected) => {
    expect(clampNavigatorWidth(width, available)).toBe(expected)
  })

  // With three open panes 12 px are kept back: 320 - 12 = 308, where two panes are lifted to their
  // 96 px minimum and files gets the remaining 116. At 100 px the minimum can't be met, so 88 px
  // are split evenly. A folded pane takes 38 px whatever the height.
  it.each([
    [320, '', [116, 96, 96]],
    [600, 'files', [38, 278, 278]],
    [100, '', [29.33, 29.33, 29.33]],
    [600, 'files factors strategies', [38, 38, 38]],
  ])('%d px with "%s" folded are shared as %j', (height, folded, expected) => {
    const heights = distributePaneHeights(
      height,
      DefaultPaneWeights,
      perPane(pane => folded.includes(pane)),
    )
    expect(Object.values(heights)).toEqual(expected.map(share => expect.closeTo(share, 1)))
  })

  // The two panes hold 116 + 96 = 212 px. Asking for 10 stops at the 96 px minimum, so files gets
  // 96 / 212, about 0.45, of their joint weight of 0.7 and factors the rest.
  it('limits a drag between two panes and leaves the third alone', () => {
    const heights = { files: 116, factors: 96, strategies: 96 }
    expect(resizePaneWeights(DefaultPaneWeights, heights, 'files', 'factors', 10)).toEqual({
      files: expect.closeTo(0.7 * 0.45),
      factors: expect.closeTo(0.7 * 0.55),
      strategies: 0.3,
    })
  })
})

describe('the stored layout', () => {
  // Weights are scaled to a sum of 1, and one zero weight discards the whole set for the defaults.
  // Values of the wrong type, such as '300' or 1 for a flag, fall back field by field without
  // spoiling their neighbours.
  it.each([
    [
      { weights: { files: 2, factors: 1, strategies: 1 } },
      { weights: { files: 0.5, factors: 0.25, strategies: 0.25 } },
    ],
    [{ weights: { files: 0, factors: 1, strategies: 1 } }, { weights: DefaultPaneWeights }],
    [{ width: 900 }, { width: 480 }],
    [
      { width: '300', collapsed: { files: 1, factors: true } },
      { width: 200, collapsed: { files: false, factors: true } },
    ],
    ['broken', { width: 200, weights: DefaultPaneWeights }],
  ])('%j is read as %j', (stored, expected) => {
    expect(layoutRecordFrom(stored)).toMatchObject(expected)
  })

  it('belongs to its scope, survives a narrow window and is saved late or on leaving', async () => {
    vi.useFakeTimers()
    const stored = (scope: string) => platform.storage.get(`mirt.workbench.layout:${scope}`)
    // Stored before the composable is created, because its scope watcher reads at once.
    platform.storage.set('mirt.workbench.layout:1:a', { width: 480 })
    const screen = reactive({ scope: '1:a', width: 500, height: 600 })
    const lifetime = effectScope()
    const layout = lifetime.run(() =>
      useWorkbenchLayout(
        () => screen.scope,
        () => screen,
      ),
    )!
    // 500 - 166 = 334 is only what is shown; the record keeps 480, as the save below proves.
    expect(layout.width.value).toBe(334)

    layout.toggle('files', true)
    await vi.advanceTimersByTimeAsync(150)
    expect(stored('1:a')).toMatchObject({ width: 480, collapsed: { files: true } })

    layout.resizeWidth(300)
    // The scope changes before the save delay has run out, so the pending width must be written
    // under the old key before the new record is loaded.
    screen.scope = '1:b'
    await nextTick()
    expect(stored('1:a')).toMatchObject({ width: 300 })
    // Nothing is stored for this scope, so the defaults replace the values, and the `collapsed`
    // object handed out earlier shows them too.
    expect([layout.width.value, layout.collapsed.files]).toEqual([200, false])

    layout.resizeWidth(250)
    // Stopping the scope saves synchronously; no timer is advanced here.
    lifetime.stop()
    expect(stored('1:b')).toMatchObject({ width: 250 })
  })
})

describe('the divider', () => {
  const props = { direction: 'stack', label: '高度', value: 110, minimum: 100, maximum: 300, reset: 150 } as const

  // An arrow moves by 20 px within the bounds: 110 - 20 = 90 becomes 100, and 110 + 20 = 130. Each
  // accepted key also emits one `finish`, while Tab emits neither event.
  it.each([
    ['ArrowUp', [[100]]],
    ['ArrowDown', [[130]]],
    ['Home', [[100]]],
    ['End', [[300]]],
    ['Tab', undefined],
  ])('%s asks for %j', (key, expected) => {
    const divider = mount(NextWorkbenchDivider, { props })
    divider.getComponent(AppResizeHandle).vm.$emit('step', { key, preventDefault() {} })
    expect(divider.emitted('change')).toEqual(expected)
    expect(divider.emitted('finish')?.length).toBe(expected?.length)
  })

  it('keeps a drag within its bounds and ends it when the column is folded', async () => {
    const divider = mount(NextWorkbenchDivider, { props: { ...props, navigation: true } })
    const bar = divider.get('[role="separator"]')
    await bar.trigger('touchstart', { touches: [{ clientY: 50 }] })
    await bar.trigger('touchmove', { touches: [{ clientY: 80 }] })
    // The first move gives 110 + (80 - 50) = 140; this one would give 960 and stops at the maximum
    // of 300. No touchend follows, so the single `finish` comes from folding.
    await bar.trigger('touchmove', { touches: [{ clientY: 900 }] })
    await divider.get('[aria-label="收起工作区导航"]').trigger('tap')
    expect(divider.emitted()).toMatchObject({ change: [[140], [300]], finish: [[]], toggle: [[]] })
  })
})
