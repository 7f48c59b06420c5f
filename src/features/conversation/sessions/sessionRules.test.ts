import { expect, it } from 'vitest'
import { comesFromTouch, contextMenuPoint, touchPoint } from '@/components/gestures/gestures'
import { groupSessions } from './sessionGroups'

/** Times without a zone are local, so the groups are the same wherever the test runs. */
const aSession = (id: string, updated_at: string, pinned = false) => ({ id, title: id, updated_at, pinned })

it('groups by local date, pinned first and the newest first', () => {
  const sessions = [
    aSession('undated', ''),
    aSession('december', '2025-12-31T23:59:00'),
    aSession('morning', '2026-03-09T00:01:00'),
    aSession('undated pin', 'soon', true),
    aSession('old pin', '2020-01-01T12:00:00', true),
    aSession('yesterday', '2026-03-08T23:59:00'),
    aSession('also yesterday', '2026-03-08T23:59:00'),
    aSession('evening', '2026-03-09T23:59:00'),
  ]
  expect(groupSessions(sessions, '2026-03-09').map(group => [group.label, ...group.sessions.map(it => it.id)])).toEqual(
    [
      ['置顶', 'old pin', 'undated pin'],
      ['今天', 'evening', 'morning'],
      ['2026-03', 'yesterday', 'also yesterday'],
      ['2025-12', 'december'],
      ['日期未知', 'undated'],
    ],
  )
})

it.each([
  [{ touches: [{ clientX: 0, clientY: 2, pageX: 9, pageY: 9 }] }, { x: 0, y: 2 }],
  [
    { touches: [], changedTouches: [{ pageX: 3, pageY: 4 }] },
    { x: 3, y: 4 },
  ],
  [{ detail: { x: 5, y: 6 } }, { x: 5, y: 6 }],
  [
    {
      touches: [
        { x: 1, y: 1 },
        { x: 2, y: 2 },
      ],
    },
    null,
  ],
  [{ touches: [{ clientX: 1 }] }, null],
])('the touch %j is at %j', (event, expected) => {
  expect(touchPoint(event)).toEqual(expected)
})

it('tells a right click from a touch, and finds a place for a menu without a point', () => {
  const touches = [
    { pointerType: 'touch' },
    { detail: { source: 'touch' } },
    { sourceCapabilities: { firesTouchEvents: true } },
  ]
  expect(touches.map(comesFromTouch)).toEqual([true, true, true])
  expect(comesFromTouch({ pointerType: 'mouse', detail: 0 })).toBe(false)
  expect(contextMenuPoint({})).toEqual({ x: 16, y: 64 })
})
