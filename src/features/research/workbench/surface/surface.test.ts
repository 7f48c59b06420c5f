import { afterEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, reactive } from 'vue'
import { projectSurface } from '../../results/factor/returnSurface'
import { labelledDates } from './paintSurface'
import { beginGesture, DefaultAngle, moveGesture } from './surfaceView'
import { useSurface } from './useSurface'

afterEach(() => void vi.useRealTimers())

const points = (...pairs: number[][]) => pairs.map(([x, y]) => ({ x, y }))

it.each([
  [points([0, 0]), points([3, 2]), { hasMoved: false }, {}],
  [points([0, 0]), points([4, 2]), { hasMoved: true }, {}],
  [points([0, 0]), points([100, 200]), {}, { rotation: 90, tilt: 80 }],
  [points([0, 0]), points([900, -900]), {}, { rotation: 180, tilt: 5 }],
  [points([0, 0], [10, 0]), points([0, 0], [30, 0]), { hasMoved: true }, { ...DefaultAngle, zoom: 2 }],
])('follows fingers from %j to %j', (from, to, gesture, angle) => {
  expect(moveGesture(beginGesture(from, DefaultAngle), to)).toMatchObject({ gesture, angle })
})

it('labels both ends and keeps a step clear of the last date', () => {
  const indexesOf = (count: number) => labelledDates(Array(count).fill('')).map(({ index }) => index)
  expect([11, 7, 8].map(indexesOf)).toEqual([
    [0, 2, 4, 6, 8, 10],
    [0, 2, 4, 6],
    [0, 2, 4, 7],
  ])
  expect(labelledDates(['20240105', '2024-01-06 15:00', 'Q1']).map(({ text }) => text)).toEqual([
    '01-05',
    '01-06',
    'Q1',
  ])
})

it('paints a drag once per delay, reads out a tapped bar, and keeps only the angle for another run', async () => {
  vi.useFakeTimers()
  const payload = { x: [{ data: ['2024-01-02', '2024-01-03'] }], y: [{ name: '多空', data: [0.1, 0.25] }] }
  const props = reactive({ runId: 'r1', visible: true })
  const canvas = { paint: vi.fn() }
  const scope = effectScope()
  const surface = scope.run(() =>
    useSurface({
      payload: () => payload,
      runId: () => props.runId,
      visible: () => props.visible,
      width: () => 270,
      canvas: () => canvas,
    }),
  )!

  surface.press(points([0, 0]))
  for (let x = 1; x <= 20; x++) {
    surface.drag(points([x, 0]))
    await vi.advanceTimersByTimeAsync(5)
  }
  surface.release({ x: 20, y: 0 })
  expect(canvas.paint.mock.calls.map(([width, height]) => [width, height])).toEqual([
    [270, 200],
    [270, 200],
  ])

  const { project } = projectSurface(surface.data.value!, 270, 200, 50, 25)
  const top = project(1, -0.5, 0.25)
  surface.press([top])
  surface.release(top)
  expect(surface.readout.value).toBe('2024-01-03 · 多空 · 25%')

  Object.assign(props, { runId: 'r2', visible: false })
  await nextTick()
  expect([surface.readout.value, surface.data.value, surface.angle.value.rotation]).toEqual(['', null, 50])
  expect(vi.getTimerCount()).toBe(0)
  scope.stop()
})
