import { listOrEmpty, toNumberOrNull } from '@/utils/values'
import { isFlat } from '../axes/extents'

/** Keeps the line and its end dot inside the box. */
const INSET_PX = 3

const px = (length: number) => `${Number(length.toFixed(2))}px`

export function sparklineValues(data: unknown): number[] {
  return listOrEmpty(data)
    .map(toNumberOrNull)
    .filter(value => value !== null)
}

/** The curve as styles of plain boxes: a list of them must not cost a canvas each. Null when there is no curve. */
export function sparklineShape(values: number[], width: number, height: number) {
  if (values.length < 2 || width <= 0) return null
  const [lowest, highest] = [Math.min(...values), Math.max(...values)]
  const span = isFlat(lowest, highest) ? 1 : highest - lowest
  const points = values.map((value, index) => ({
    x: (index / (values.length - 1)) * width,
    y: INSET_PX + (1 - (value - lowest) / span) * (height - 2 * INSET_PX),
  }))

  const segments = points.slice(1).map((to, index) => {
    const from = points[index]
    const [dx, dy] = [to.x - from.x, to.y - from.y]
    const degrees = (Math.atan2(dy, dx) * 180) / Math.PI
    // The extra pixel closes the joint to the next segment.
    const length = Math.hypot(dx, dy) + 1
    return { left: px(from.x), top: px(from.y), width: px(length), transform: `rotate(${degrees.toFixed(2)}deg)` }
  })
  const corners = [{ x: 0, y: height }, ...points, { x: width, y: height }]
  const outline = `polygon(${corners.map(({ x, y }) => `${px(x)} ${px(y)}`).join(',')})`
  const end = points[points.length - 1]

  return {
    segments,
    area: `clip-path:${outline};-webkit-clip-path:${outline}`,
    end: { left: px(end.x), top: px(end.y) },
  }
}
