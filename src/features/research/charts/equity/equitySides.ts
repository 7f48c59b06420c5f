/** The room for the axis labels on both sides of the equity chart. */
import { labelRoom } from '../axes/labelRoom'
import { EQUITY_INTERVALS, type equityAxisRanges } from './equityAxes'

/** In px. */
export interface EquitySides {
  left: number
  right: number
}

export const UsualSides: EquitySides = { left: 52, right: 48 }

/** Two digits. While the chart is zoomed its labels change all the time, and the plot should not move with each. */
const SPARE_PX = 16

type Axis = ReturnType<typeof equityAxisRanges>[number]

function axisRoom({ min, max, axisLabel }: Axis): number {
  if (min === null || max === null) return 0
  // The ends may be round where the ticks next to them have decimals.
  const step = (max - min) / EQUITY_INTERVALS
  return labelRoom([min, min + step, max - step, max].map(axisLabel.formatter))
}

/** Large amounts and returns need more than usual, and so do the many decimals of quiet days. */
export function equitySides([equity, returns]: Axis[], drawn = UsualSides): EquitySides {
  const roomFor = (axis: Axis, side: keyof EquitySides) => {
    const needed = Math.max(UsualSides[side], axisRoom(axis))
    return drawn[side] >= needed && drawn[side] <= needed + SPARE_PX ? drawn[side] : needed
  }
  return { left: roomFor(equity, 'left'), right: roomFor(returns, 'right') }
}
