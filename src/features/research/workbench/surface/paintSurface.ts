import type { ChartPalette } from '@/components/colors/chartPalette'
import type { CanvasPen } from '@/platform/pictures/canvasPen'
import { clamp } from '@/utils/values'
import { formatNumberText } from '../../results/format/numberText'
import type { FactorSurfaceData, projectSurface } from '../../results/factor/returnSurface'
import type { Point } from './surfaceView'

interface SurfaceScene {
  data: FactorSurfaceData
  projection: ReturnType<typeof projectSurface>
  width: number
  height: number
  palette: ChartPalette
  fontSize: number
}

interface Label extends Point {
  text: string
}

const FACE_OPACITY = 0.78
const DATE_STEPS = 5
/** Where the axes stand, just outside the bars. */
const EDGE = 1.08
const FRONT = -0.6

export const surfaceValueText = (value: number) => formatNumberText(value, { percent: true })
const levelsOf = (min: number, max: number) => [min, (min + max) / 2, max]

/** Both ends, and evenly spaced dates that keep a full step from the last. */
export function labelledDates(dates: string[]): { index: number; text: string }[] {
  const last = Math.max(0, dates.length - 1)
  const step = Math.max(1, Math.ceil(last / DATE_STEPS))
  return dates.flatMap((date, index) => {
    if (index !== 0 && index !== last && (index % step !== 0 || last - index < step)) return []
    return { index, text: date.replace(/^\d{4}(\d{2})(\d{2})$/, '$1-$2').replace(/^\d{4}-(\d{2}-\d{2}).*/, '$1') }
  })
}

function trace(pen: CanvasPen, [first, ...others]: Point[]) {
  pen.beginPath()
  pen.moveTo(first.x, first.y)
  for (const { x, y } of others) pen.lineTo(x, y)
}

function paintAxes(pen: CanvasPen, { projection: { min, max, project }, palette }: SurfaceScene) {
  pen.lineWidth = 0.7
  pen.strokeStyle = palette.axisLine
  for (const level of levelsOf(min, max)) {
    trace(pen, [project(-EDGE, FRONT, level), project(EDGE, FRONT, level)])
    pen.stroke()
  }
  pen.strokeStyle = palette.axisLabel
  trace(pen, [project(-EDGE, FRONT, 0), project(-EDGE, FRONT, max)])
  pen.stroke()
}

function paintBars(pen: CanvasPen, { projection, palette }: SurfaceScene) {
  pen.lineWidth = 0.3
  pen.strokeStyle = palette.axisLine
  for (const { points, color, light } of projection.faces) {
    pen.globalAlpha = FACE_OPACITY
    pen.fillStyle = color
    trace(pen, points)
    pen.closePath()
    pen.fill()
    pen.stroke()
    if (light >= 1) continue
    pen.globalAlpha = FACE_OPACITY * (1 - light)
    pen.fillStyle = '#000000'
    pen.fill()
  }
}

function labelsOf({
  data: { dates, groups },
  projection: { min, max, project },
  width,
  height,
}: SurfaceScene): Label[] {
  const levelLabels = levelsOf(min, max).map(level => {
    const { x, y } = project(-EDGE, FRONT, level)
    return { text: surfaceValueText(level), x: Math.max(1, x - 45), y }
  })
  const dateLabels = labelledDates(dates).map(({ index, text }) => {
    const { x, y } = project((index / Math.max(1, dates.length - 1)) * 2 - 1, -0.65, 0)
    return { text, x: clamp(x - 20, 0, width - 58), y: Math.min(height - 8, y + 14) }
  })
  const groupLabels = groups.map(({ name }, index) => {
    const { x, y } = project(EDGE, index / Math.max(1, groups.length - 1) - 0.5, 0)
    return { text: name, x: clamp(x + 3, 0, width - 48), y: clamp(y, 10, height - 8) }
  })
  return [...levelLabels, ...dateLabels, ...groupLabels]
}

/** Estimated, because the native canvas measures text only by asking its view. */
function textWidth(text: string, fontSize: number): number {
  return fontSize * [...text].reduce((sum, character) => sum + (character > '~' ? 1 : 0.6), 0)
}

/** Each on a plate, to be readable over the bars. One that would run into an earlier one is left out. */
function paintLabels(pen: CanvasPen, scene: SurfaceScene) {
  const { palette, fontSize } = scene
  const painted: (Point & { right: number })[] = []
  for (const { text, x, y } of labelsOf(scene)) {
    const right = x + textWidth(text, fontSize)
    if (painted.some(other => Math.abs(other.y - y) <= fontSize && other.x < right && x < other.right)) continue
    painted.push({ x, y, right })

    pen.globalAlpha = FACE_OPACITY
    pen.fillStyle = palette.tooltipSurface
    pen.fillRect(x - 1, y - fontSize, right - x + 2, fontSize + 2)
    pen.globalAlpha = 1
    pen.fillStyle = palette.axisLabel
    pen.fillText(text, x, y)
  }
}

export function paintSurface(pen: CanvasPen, scene: SurfaceScene): void {
  pen.clearRect(0, 0, scene.width, scene.height)
  pen.font = `${scene.fontSize}px sans-serif`
  paintAxes(pen, scene)
  paintBars(pen, scene)
  paintLabels(pen, scene)
}
