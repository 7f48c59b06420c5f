/*
 * Turns tours and screens into tests, one for each pair. A test opens one visitor and goes through
 * the views in order; each view has to settle before its layout is checked, and on audited screens
 * its accessibility too. What the platform itself objects to is asked once, at the end.
 */
import { layoutFaults } from '@test/harness/layoutFaults'
import { accessibilityViolations } from '@test/harness/web'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { Screen } from './screens'
import { openVisitor, type Tour } from './visitor'

/** The sample data follow the date, and with them the length of every figure. */
const NOW = Date.parse('2025-05-14T14:05:20+08:00')
const TOUR_TIMEOUT_MS = 480_000

/** Takes each tour on each screen, and checks every view on the way. */
export function sweep(tours: Tour[], screens: readonly Screen[]): void {
  // Only `Date` is faked, so timeouts and polling keep their real timers. The date starts at `NOW`
  // and moves on, and `openScreen` hands it to the web and native pages.
  beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: NOW, shouldAdvanceTime: true }))
  afterEach(() => void vi.useRealTimers())

  describe.each(tours)('$name', ({ start, views }) => {
    it.each(screens)(
      'fits $build, $width px, $theme, with font $font',
      async screen => {
        const visitor = await openVisitor(screen, start)
        for (const [name, reach] of Object.entries(views)) {
          await reach(visitor)
          await visitor.settle()
          const view = await visitor.drawn()
          await expect.poll(() => layoutFaults(view), { message: name }).toEqual([])
          if (screen.isAudited) {
            // Only web screens are audited, and there `drawn` gives a page, which makes the cast
            // hold.
            const violations = () => accessibilityViolations(view as Page)
            await expect.poll(violations, { message: name, timeout: 60_000 }).toEqual([])
          }
        }
        expect(await visitor.platformFaults()).toEqual([])
      },
      TOUR_TIMEOUT_MS,
    )
  })
}
