/** A year of days as week columns that run from Sunday to Saturday. */
import { clamp } from '@/utils/values'
import { sumOfPlain } from './exactSums'

export type HeatmapPeriod = 'day' | 'week'

interface HeatmapDay {
  date: string
  value: string
}

export interface HeatmapCell extends HeatmapDay {
  weekIndex: number
  /** 0 for nothing, 1 to 4 by the share of the busiest day; null where the value is no number. */
  level: number | null
}

interface ActivityHeatmap {
  /** The blank places before the first day. */
  lead: number
  cells: HeatmapCell[]
  columns: number
  /** Columns count from 1. */
  months: { label: string; column: number }[]
  weeks: Map<number, { start: string; end: string; total: string }>
}

/** What the grid needs to draw a cell. */
export interface DrawnCell {
  label: string
  level: HeatmapCell['level']
}

export const DAYS_PER_WEEK = 7
const TOP_LEVEL = 4
/** A label is wider than two columns. */
const MIN_LABEL_DISTANCE = 3

function monthLabels(cells: HeatmapCell[]): ActivityHeatmap['months'] {
  const months: ActivityHeatmap['months'] = []
  cells.forEach(({ date, weekIndex }, index) => {
    if (date.slice(0, 7) === cells[index - 1]?.date.slice(0, 7)) return
    const column = weekIndex + 1
    if (months.length > 0 && column - months[months.length - 1].column < MIN_LABEL_DISTANCE) months.pop()
    months.push({ label: `${Number(date.slice(5, 7))}月`, column })
  })
  return months
}

function weekTotals(cells: HeatmapCell[]): ActivityHeatmap['weeks'] {
  const weeks: ActivityHeatmap['weeks'] = new Map()
  for (const { date, value, weekIndex } of cells) {
    const { start, total } = weeks.get(weekIndex) ?? { start: date, total: '0' }
    weeks.set(weekIndex, { start, end: date, total: sumOfPlain([total, value]) })
  }
  return weeks
}

function levelOf(value: number, busiest: number): number | null {
  if (Number.isNaN(value)) return null
  return value <= 0 ? 0 : clamp(Math.ceil((value / busiest) * TOP_LEVEL), 1, TOP_LEVEL)
}

export function buildActivityHeatmap(days: readonly HeatmapDay[]): ActivityHeatmap {
  const lead = new Date(`${days[0]?.date}T00:00:00Z`).getUTCDay() || 0
  const busiest = Math.max(0, ...days.map(day => Number(day.value) || 0))
  const cells = days.map((day, index) => ({
    ...day,
    weekIndex: Math.floor((index + lead) / DAYS_PER_WEEK),
    level: levelOf(Number(day.value), busiest),
  }))
  const columns = Math.ceil((days.length + lead) / DAYS_PER_WEEK)
  return { lead, cells, columns, months: monthLabels(cells), weeks: weekTotals(cells) }
}

export function heatmapCellText(
  cell: HeatmapCell,
  { weeks }: ActivityHeatmap,
  period: HeatmapPeriod,
  valueText: (value: string) => string,
) {
  const week = period === 'week' ? weeks.get(cell.weekIndex) : undefined
  if (!week) return { title: cell.date, detail: valueText(cell.value) }
  return { title: `${week.start} 至 ${week.end}`, detail: `总量 ${valueText(week.total)}` }
}
