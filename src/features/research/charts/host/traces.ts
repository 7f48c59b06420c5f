/**
 * The component `trace` of an option: lines and bars over a category axis that nobody points at or zooms. The library
 * takes every series, and every bar in it, through its whole pipeline on each change; a trace is a few paths.
 * Its values do not move the axes, which therefore need bounds of their own.
 */
import { ComponentModel, ComponentView, graphic } from 'echarts/core'

/** One for each category from `firstIndex` on; null is a gap. */
type Values = (number | null)[]

interface TraceText {
  text: string
  color: string
  fontSize: number
  fontFamily: string
  backgroundColor?: string
  borderRadius?: number
  padding?: number
}

export interface Trace {
  id: string
  gridIndex: number
  firstIndex: number
  lines: { color: string; width: number; values: Values }[]
  /** They rise or hang from zero. */
  bars: { color: string; isHollow: boolean; width: number; values: Values }[]
  /** Dashed lines across the pane, with a tag outside its right edge. */
  levels?: { value: number; color: string; tag: TraceText }[]
  /** Texts beside a point. */
  notes?: { index: number; value: number; side: 'left' | 'right'; label: TraceText }[]
}

type Point = number[]
type Pen = Record<'moveTo' | 'lineTo' | 'rect', (...coordinates: number[]) => void>
type ChartModel = Parameters<ComponentView['render']>[1]

interface GridModel {
  coordinateSystem: { getCartesians(): { dataToPoint(data: Point): Point; getArea(): { x: number; width: number } }[] }
}

const DrawnPath = graphic.extendShape({
  type: 'trace',
  shape: {},
  buildPath: (pen, shape) => shape.draw(pen),
})

const pathOf = (style: object, draw: (pen: Pen) => void) => new DrawnPath({ shape: { draw }, style, silent: true })

function linePath({ color, width }: Trace['lines'][number], points: (Point | null)[]) {
  return pathOf({ fill: null, stroke: color, lineWidth: width, lineJoin: 'bevel' }, pen =>
    points.forEach((point, index) => {
      if (point && points[index - 1]) pen.lineTo(point[0], point[1])
      else if (point) pen.moveTo(point[0], point[1])
    }),
  )
}

function barsPath({ color, isHollow, width }: Trace['bars'][number], points: (Point | null)[], zeroY: number) {
  // An outline is centred on its path, and would make a hollow bar wider than a filled one.
  const drawnWidth = isHollow ? width - 1 : width
  return pathOf(isHollow ? { fill: null, stroke: color, lineWidth: 1 } : { fill: color }, pen =>
    points.forEach(point => point && pen.rect(point[0] - drawnWidth / 2, point[1], drawnWidth, zeroY - point[1])),
  )
}

const TAG_DISTANCE = 3
const NOTE_DISTANCE = 5

function textBeside({ color, ...look }: TraceText, x: number, y: number, side: 'left' | 'right') {
  const align = side === 'left' ? 'right' : 'left'
  return new graphic.Text({
    x,
    y,
    z2: 1,
    silent: true,
    style: { ...look, fill: color, align, verticalAlign: 'middle' },
  })
}

function levelPath(color: string, x: number, width: number, y: number) {
  const shape = { x1: x, x2: x + width, y1: y, y2: y }
  const style = { stroke: color, lineWidth: 1, lineDash: [4, 4] }
  return new graphic.Line({ shape, style, subPixelOptimize: true, z2: 1, silent: true })
}

class TraceModel extends ComponentModel {
  static type = 'trace'
  /** Over the candles. */
  static defaultOption = { z: 3 }
  type = 'trace'
}

class TraceView extends ComponentView {
  static type = 'trace'
  type = 'trace'

  render(model: ComponentModel, chart: ChartModel) {
    const { gridIndex, firstIndex, lines, bars, levels = [], notes = [] } = model.option as unknown as Trace
    const [plane] = (chart.getComponent('grid', gridIndex) as unknown as GridModel).coordinateSystem.getCartesians()
    const pointsOf = (values: Values) =>
      values.map((value, offset) => (value === null ? null : plane.dataToPoint([firstIndex + offset, value])))
    const [, zeroY] = plane.dataToPoint([firstIndex, 0])

    this.group.removeAll()
    for (const kind of bars) this.group.add(barsPath(kind, pointsOf(kind.values), zeroY))
    for (const line of lines) this.group.add(linePath(line, pointsOf(line.values)))
    for (const { value, color, tag } of levels) {
      const { x, width } = plane.getArea()
      const [, y] = plane.dataToPoint([firstIndex, value])
      this.group.add(levelPath(color, x, width, y))
      this.group.add(textBeside(tag, x + width + TAG_DISTANCE, y, 'right'))
    }
    for (const { index, value, side, label } of notes) {
      const [x, y] = plane.dataToPoint([index, value])
      this.group.add(textBeside(label, side === 'left' ? x - NOTE_DISTANCE : x + NOTE_DISTANCE, y, side))
    }
  }
}

export function TraceComponent(registers: {
  registerComponentModel(model: typeof ComponentModel): void
  registerComponentView(view: typeof ComponentView): void
}): void {
  registers.registerComponentModel(TraceModel as typeof ComponentModel)
  registers.registerComponentView(TraceView)
}
