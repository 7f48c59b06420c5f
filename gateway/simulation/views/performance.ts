/*
 * Turns an account's books into performance answers: a summary over a chosen range, one month's
 * calendar, and daily reports as pages or as a spreadsheet. Each view takes a Reading and picks
 * settlements, orders and fills out of its books, leaving the heavier arithmetic to the returns
 * and quality views. The paged and the downloaded reports come from one builder, so their rows
 * agree.
 */
import { invalid } from '../../core/body'
import { Bytes } from '../../core/routes'
import { round } from '../../core/statistics'
import { marketDay, marketTimeText } from '../../core/time'
import { sampleXlsx, XLSX_TYPE } from '../../workspace/samples/officeFiles'
import type { Books } from '../books/books'
import { execQuality, tradeQuality } from './quality'
import { numberedPage, type Reading } from './reading'
import { drawdownEpisodes, drawdownsOf, insufficientMetrics, lifetimeMetrics, monthlyReturns } from './returns'

/** A range is all days that share so many leading characters with today's date. */
const RangePrefixLengths = new Map(Object.entries({ today: 10, mtd: 7, ytd: 4, all: 0 }))

const compact = (day: string) => day.replaceAll('-', '')

export function performance({ account, books, now, query }: Reading) {
  const prefixLength = RangePrefixLengths.get(query.get('range') ?? 'all')
  // Compared with undefined because "all" maps to 0, a valid length that a plain truth test would
  // refuse.
  if (prefixLength === undefined) throw invalid('range')
  if (!account.version) return {}

  const isInRange = ({ at }: { at: number }) => marketDay(at).startsWith(marketDay(now).slice(0, prefixLength))
  // Feeds the ranged figures; the lifetime metrics and the list of insufficient ones take all
  // settlements instead.
  const days = books.settlements.filter(isInRange)
  return {
    updateTime: books.lastSettlement && marketTimeText(books.lastSettlement.at),
    performance: lifetimeMetrics(books.settlements),
    insufficient: insufficientMetrics(books.settlements.length),
    daily: days.map(({ day, ret }) => ({ date: compact(day), ret })),
    monthly: monthlyReturns(days),
    drawdowns: drawdownEpisodes(days),
    tradeQuality: tradeQuality(
      books.fills.filter(fill => isInRange(fill.order)),
      days,
    ),
    execQuality: execQuality(books.orders.filter(isInRange)),
  }
}

export function calendar({ books, query }: Reading) {
  const month = query.get('month') ?? ''
  // A missing month is refused too, since six digits are required.
  if (!/^\d{6}$/.test(month)) throw invalid('month')
  const days = books.settlements.filter(({ day }) => compact(day).startsWith(month))
  return { items: days.map(({ day, equity, pnl }) => ({ date: day, totalValue: equity, dailyPnl: pnl })) }
}

/** The newest first. */
function reportsOf({ settlements, principal }: Books) {
  // Lines up with the settlements by index. Each report takes the minimum so far: depths 0, -0.1,
  // -0.05 give 0, -0.1, -0.1.
  const depths = drawdownsOf(settlements)
  const reports = settlements.map(({ day, equity, pnl, ret }, index) => ({
    tradeDate: compact(day),
    totalValue: equity,
    unitNet: round(equity / principal),
    dailyPnl: pnl,
    dailyPnlRate: round(ret),
    maxDrawdown: round(Math.min(...depths.slice(0, index + 1))),
  }))
  // Reversed last, because the running minimum needs the oldest first. The array is a fresh one,
  // so the books keep their order.
  return reports.reverse()
}

export function dailyReports({ books, query }: Reading) {
  return numberedPage(reportsOf(books), query)
}

export function dailyReportFile({ books }: Reading): Bytes {
  const headings = ['交易日', '总资产', '单位净值', '当日盈亏', '收益率', '最大回撤']
  // Object.values follows the order in which reportsOf writes its properties, so that order must
  // match the headings.
  const rows = [headings, ...reportsOf(books).map(report => Object.values(report))]
  return new Bytes(XLSX_TYPE, sampleXlsx({ 每日绩效: rows }))
}
