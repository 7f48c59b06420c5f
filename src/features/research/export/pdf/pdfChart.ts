/*
 * Draws a line or bar chart with PDF operators onto the current page. `writeChart` reserves the
 * space, finds a value range for each of the two axes, then draws grid, series, dates and legend
 * from the bottom edge of the plot. Values become heights by the range of their own axis, so the
 * grid labels and the series must use the same ranges. At the end it moves `pages.y` below the
 * legend, where the next content starts.
 */
import { SeriesColors } from '@/components/colors/chartPalette'
import { isFiniteNumber } from '@/utils/values'
import { valueText } from '../../results/format/looseValues'
import type { ReportChart } from '../../results/factor/reportCharts'
import { rangeOf, type NumberRange } from '../numberRange'
import { colorOperands } from './pdfColor'
import { LINE_HEIGHT, type PdfPages } from './pdfPages'
import { textWidth } from './pdfText'

type Series = ReportChart['series'][number]

const LEFT = 65
const WIDTH = 480
const RIGHT = LEFT + WIDTH
const HEIGHT = 175
const LEGEND_COLUMNS = 3

const colorOf = (index: number) => colorOperands(SeriesColors[index % SeriesColors.length])
const axisOf = (series: Series) => (series.yAxisIndex === 1 ? 1 : 0)
const valuesOf = (series: readonly Series[]) => series.flatMap(({ data }) => data)
const coordinates = (...numbers: number[]) => numbers.map(number => number.toFixed(2)).join(' ')

/**
 * Widens a flat range, 5 to 5 becoming 4 to 6, since scaling divides by max minus min.
 */
function withHeight({ min, max }: NumberRange): NumberRange {
  return min === max ? { min: min - 1, max: max + 1 } : { min, max }
}

/**
 * An axis without numbers borrows the overall range. Bars grow from zero, so zero must be in their
 * range: 5 and 10 give 0 to 10, while a line would get 5 to 10.
 */
function axisRange(series: Series[], overall: NumberRange): NumberRange {
  const { min, max } = rangeOf(valuesOf(series)) ?? overall
  const hasBars = series.some(({ type }) => type === 'bar')
  return withHeight(hasBars ? { min: Math.min(min, 0), max: Math.max(max, 0) } : { min, max })
}

function drawGrid(pages: PdfPages, bottom: number, left: NumberRange, right: NumberRange | undefined): void {
  pages.draw(
    `0.75 G 0.5 w ${LEFT} ${bottom} m ${LEFT} ${bottom + HEIGHT} l S ${LEFT} ${bottom} m ${RIGHT} ${bottom} l S`,
  )
  for (const row of [0, 1, 2]) {
    const y = bottom + (row * HEIGHT) / 2
    const valueOn = ({ min, max }: NumberRange) => min + (row * (max - min)) / 2
    pages.draw(`0.88 G 0.4 w ${LEFT} ${y} m ${RIGHT} ${y} l S 0 g`)
    pages.drawText(valueOn(left).toFixed(Math.abs(valueOn(left)) >= 1000 ? 0 : 3), 7, 5, y)
    if (right) pages.drawText(valueOn(right).toFixed(3), 7, RIGHT + 5, y)
  }
}

type Paint = 'fill' | 'outline'

function drawSeries(
  pages: PdfPages,
  { type, data }: Series,
  color: string,
  paint: Paint,
  yOf: (value: number) => number,
): void {
  // At most 12 points wide: 2 values would allow 144 and get 12, 100 values get 2.88.
  const barWidth = Math.min(12, (WIDTH / Math.max(1, data.length)) * 0.6)
  let isPathOpen = false
  const endPath = () => {
    if (isPathOpen) pages.draw('S')
    isPathOpen = false
  }

  pages.draw(`${color} RG 1 w`)
  data.forEach((value, index) => {
    // A gap strokes the path so far, and the next number starts a new one with `m`. Without this
    // the line would run straight across missing values.
    if (!isFiniteNumber(value)) return endPath()
    const x = LEFT + (index / Math.max(1, data.length - 1)) * WIDTH
    const y = yOf(value)
    if (type === 'bar') {
      // A PDF rectangle starts at its lower left corner, so a negative bar starts at its value and
      // a positive one at zero.
      const box = coordinates(x - barWidth / 2, Math.min(y, yOf(0)), barWidth, Math.abs(y - yOf(0)))
      return pages.draw(paint === 'fill' ? `${color} rg ${box} re f` : `${box} re S`)
    }
    pages.draw(`${coordinates(x, y)} ${isPathOpen ? 'l' : 'm'}`)
    isPathOpen = true
  })
  endPath()
}

function drawLegend(pages: PdfPages, series: readonly Series[], top: number): void {
  series.forEach(({ name }, index) => {
    const x = LEFT + (index % LEGEND_COLUMNS) * 160
    // Three entries to a row: the fifth, index 4, stands in the second column of the second row.
    const y = top - LINE_HEIGHT * Math.floor(index / LEGEND_COLUMNS)
    pages.draw(`${colorOf(index)} RG 2 w ${x} ${y + 3} m ${x + 14} ${y + 3} l S 0 g`)
    pages.drawText((name || `序列${index + 1}`).slice(0, 16), 8, x + 18, y)
  })
}

export function writeChart(pages: PdfPages, { title, dates, series }: ReportChart): void {
  const legendHeight = LINE_HEIGHT * Math.ceil(series.length / LEGEND_COLUMNS)
  // With a one-line title the chart takes 260 points plus the legend. Starting no lower than this
  // keeps the last legend row at 51 or above, clear of the page number at 28.
  pages.startPageBelow(280 + legendHeight)
  pages.writeLine(title)
  const overall = rangeOf(valuesOf(series))
  if (!overall) return pages.writeLine('暂无有效数据')

  const bottom = pages.y - HEIGHT - 20
  const seriesByAxis = [0, 1].map(axis => series.filter(one => axisOf(one) === axis))
  const ranges = seriesByAxis.map(own => axisRange(own, withHeight(overall)))
  // Right-hand labels appear only when a series uses that axis.
  drawGrid(pages, bottom, ranges[0], seriesByAxis[1].length > 0 ? ranges[1] : undefined)
  const firstBars = series.find(({ type }) => type === 'bar')
  series.forEach((one, index) => {
    const { min, max } = ranges[axisOf(one)]
    // Bars of several series share their places: filled, the later ones would hide the lower of the earlier.
    const paint = one === firstBars ? 'fill' : 'outline'
    drawSeries(pages, one, colorOf(index), paint, value => bottom + ((value - min) / (max - min)) * HEIGHT)
  })

  // Filled bars leave their colour behind, which the dates would otherwise take on.
  pages.draw('0 g')
  pages.drawText(valueText(dates[0]), 8, LEFT, bottom - 14)
  const lastLabel = valueText(dates[dates.length - 1])
  pages.drawText(lastLabel, 8, RIGHT - textWidth(lastLabel, 8), bottom - 14)
  drawLegend(pages, series, bottom - 34)
  pages.y = bottom - 34 - legendHeight - 14
}
