/**
 * The component `trace` of an option: lines and bars over a category axis that nobody points at or zooms. The library
 * takes every series, and every bar in it, through its whole pipeline on each change; a trace is a few paths.
 * Its values do not move the axes, which therefore need bounds of their own.
 */
import { ComponentModel, ComponentView, graphic } from 'echarts/core'

/** One for each category from `firstIndex` on; null is a gap. */
type Values = (number | null)[]

export interface Trace {
  id: string
  gridIndex: number
  firstIndex: number
  lines: { color: string; width: number; values: Values }[]
  /** They rise or hang from zero. */
  bars: { color: string; isHollow: boolean; width: number; values: Values }[]
}

type Point = number[]
type Pen = Record<'moveTo' | 'lineTo' | 'rect', (...coordinates: number[]) => void>
type ChartModel = Parameters<ComponentView['render']>[1]

interface GridModel {
  coordinateSystem: { getCartesians(): { dataToPoint(data: Point): Point }[] }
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
    const { gridIndex, firstIndex, lines, bars } = model.option as unknown as Trace
    const [plane] = (chart.getComponent('grid', gridIndex) as unknown as GridModel).coordinateSystem.getCartesians()
    const pointsOf = (values: Values) =>
      values.map((value, offset) => (value === null ? null : plane.dataToPoint([firstIndex + offset, value])))
    const [, zeroY] = plane.dataToPoint([firstIndex, 0])

    this.group.removeAll()
    for (const kind of bars) this.group.add(barsPath(kind, pointsOf(kind.values), zeroY))
    for (const line of lines) this.group.add(linePath(line, pointsOf(line.values)))
  }
}

export function TraceComponent(registers: {
  registerComponentModel(model: typeof ComponentModel): void
  registerComponentView(view: typeof ComponentView): void
}): void {
  registers.registerComponentModel(TraceModel as typeof ComponentModel)
  registers.registerComponentView(TraceView)
}
