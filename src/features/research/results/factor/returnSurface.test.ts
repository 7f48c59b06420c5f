/*
 * Checks how a payload becomes groups of values, and how these are sampled and projected into bar
 * faces. The projection cases use a single group and a fixed size, so the expected numbers can be
 * worked out by hand.
 */
import { expect, it } from 'vitest'
import { groupReturnSurface, projectSurface } from './returnSurface'

const project = (values: (number | null)[], yaw = 40) =>
  projectSurface({ dates: values.map(String), groups: [{ name: '', values }] }, 320, 250, yaw, 30)

it('takes the first chart that has numbers, with one value for each date', () => {
  const x = [{ data: [20240102, 20240103] }]
  const empty = { x, y: [{ data: [null, 'x'] }] }
  // The null series is dropped before groups are numbered, so the unnamed one is the first. [0, 2]
  // counts as 2, and the third value has no date.
  const full = { x, y: [null, { data: ['0.5'] }, { name: 'group_3', data: [1, [0, 2], 3] }] }
  expect(groupReturnSurface({ empty })).toBeNull()
  expect(groupReturnSurface({ empty, full: { option: full } })).toEqual({
    dates: ['20240102', '20240103'],
    groups: [
      { name: '第1组', values: [0.5, null] },
      { name: '第3组', values: [1, 2] },
    ],
  })
})

// For 300 dates the stride is 3, which gives 100 indices up to 297; the last date, 299, comes on
// top. For 121 the stride of 2 already ends on 120.
it.each([
  [120, 1, 120],
  [121, 2, 61],
  [300, 3, 101],
])('samples %d dates with stride %d down to %d, keeping the last', (count, stride, drawn) => {
  const { dates, ...projection } = project(Array(count).fill(1))
  expect(projection).toMatchObject({ stride, sampled: stride > 1 })
  expect([dates.length, dates[dates.length - 1]]).toEqual([drawn, count - 1])
})

it('hangs losses from the zero plane, leaves gaps and paints far to near', () => {
  const { min, max, faces, project: toScreen } = project([-2, null, -1], 0)
  expect([min, max]).toEqual([-2, 0])
  expect(faces.map(face => face.date).sort()).toEqual([0, 0, 0, 2, 2, 2])
  expect(faces.map(face => face.depth)).toEqual(faces.map(face => face.depth).sort((a, b) => b - a))
  // The scale is 100 and the value span 2. So x = 160 + 1.1 × 100 = 270, and y = 160 − (−0.8 + 0.5
  // × 0.5) × 100 = 215.
  expect(toScreen(1, 0.5, -2)).toEqual({ x: expect.closeTo(270), y: expect.closeTo(215), depth: expect.closeTo(0.933) })
})
