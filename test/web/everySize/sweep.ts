import { layoutFaults } from '@test/harness/layoutFaults'
import { accessibilityViolations } from '@test/harness/web'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { openVisitor, Screens, type Tour } from './visitor'

/** The sample data follow the date, and with them the length of every figure. */
const NOW = Date.parse('2025-05-14T14:05:20+08:00')
const TOUR_TIMEOUT_MS = 480_000

/** Takes each tour on each screen, and checks every view on the way. */
export function sweep(tours: Tour[]): void {
  beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: NOW, shouldAdvanceTime: true }))
  afterEach(() => void vi.useRealTimers())

  describe.each(tours)('$name', ({ start, views }) => {
    it.each(Screens)(
      'fits $width px, $theme, with font $font',
      async screen => {
        const visitor = await openVisitor(screen, start)
        const { page } = visitor
        for (const [name, reach] of Object.entries(views)) {
          await reach(visitor)
          await visitor.settle()
          await expect.poll(() => layoutFaults(page), { message: name }).toEqual([])
          if (screen.isAudited)
            await expect.poll(() => accessibilityViolations(page), { message: name, timeout: 60_000 }).toEqual([])
        }
      },
      TOUR_TIMEOUT_MS,
    )
  })
}
