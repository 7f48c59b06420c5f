/*
 * Checks the box that placeMenu gives a short and a long menu, in roomy, notched, tiny and not yet
 * measured windows. A table row holds a request, a window and the expected left, top, width and
 * height.
 */
import { expect, it } from 'vitest'
import type { HostedMenuRequest } from './hostedMenu'
import { placeMenu } from './placeMenu'

const rows = (count: number, separators = 0) =>
  Array.from({ length: count }, (_, index) => ({ key: `${index}`, label: '行', separator: index < separators }))
const session: HostedMenuRequest = { id: 'a', presentation: 'session', items: rows(3) }
const workspace: HostedMenuRequest = { id: 'b', items: rows(9, 2) }
const plain = { width: 1000, height: 800, safeTop: 0, safeRight: 0, safeBottom: 0, safeLeft: 0 }
const notched = { ...plain, safeTop: 40, safeRight: 20, safeBottom: 30, safeLeft: 10 }
const far = { x: 5000, y: 5000 }

// The workspace menu wants 9 * 36 + 2 * 8 + 10 = 350 px. The tiny window leaves 300 - 16 = 284, so
// the menu is cut to that and moves up from 44 to 8.
it.each([
  ['at the point', { ...session, point: { x: 50, y: 60 } }, plain, [50, 60, 140, 106]],
  ['without a point', workspace, notched, [18, 84, 220, 350]],
  ['past the far edges', { ...session, point: far }, notched, [832, 656, 140, 106]],
  ['before the near edges', { ...session, point: { x: -5, y: 0 } }, notched, [18, 48, 140, 106]],
  ['in a tiny window', workspace, { ...plain, width: 200, height: 300 }, [8, 8, 184, 284]],
  ['in a window of unknown size', { ...session, point: far }, { ...plain, width: 0, height: 0 }, [242, 730, 140, 106]],
])('places a menu %s', (_case, request, frame, [left, top, width, height]) => {
  expect(placeMenu(request, frame)).toEqual({ left, top, width, height })
})
