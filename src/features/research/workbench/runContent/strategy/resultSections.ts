/*
 * Defines the paged lists of a backtest and works out their page buttons and the account figures
 * beside them. A rule fixes the key and page size of a list; `pagingOf` turns a loaded page and
 * its offset into the state of the pager, using the total when the page has one and the row count
 * otherwise. Nothing here keeps state.
 */
import type { ResultField, ResultPage } from '@/services/api/records/research'
import { pageCountOf } from '@/utils/paging'
import { objectOrEmpty, type UnknownRecord } from '@/utils/values'
import { formatYuanGrouped } from '../../../results/format/numberText'
import { resultPageRows } from '../../../results/resultPages'

export interface SectionRule {
  key: Exclude<ResultField, 'account_summary'>
  title: string
  pageSize: number
  searchLabel: string
  emptyText: string
}

export const SectionRules: readonly SectionRule[] = [
  {
    key: 'symbol_performance',
    title: '持仓与标的收益',
    pageSize: 5,
    searchLabel: '搜索标的代码或名称',
    emptyText: '当前页没有标的收益数据',
  },
  {
    key: 'trades',
    title: '交易时间线',
    pageSize: 5,
    searchLabel: '搜索标的、方向或备注',
    emptyText: '当前页没有成交记录',
  },
  { key: 'logs', title: '策略日志', pageSize: 10, searchLabel: '搜索日志内容或级别', emptyText: '当前页没有策略日志' },
]

const LISTED_IN_FULL_UP_TO = 7

/** The numbers of the page buttons; null stands for those that are left out. */
function pageList(current: number, count: number): (number | null)[] {
  if (count <= LISTED_IN_FULL_UP_TO) return Array.from({ length: count }, (_, index) => index + 1)
  // The set removes repeats at the edges: page 1 of 20 gives 1, 0, 2, 20, and the filter then
  // drops the 0.
  const pages = [...new Set([1, current - 1, current, current + 1, count])]
    .filter(page => page >= 1 && page <= count)
    .sort((a, b) => a - b)
  // A null goes wherever neighbours are more than 1 apart, even if it hides a single page: 1, 3,
  // 4, 5, 20 becomes 1, null, 3, 4, 5, null, 20.
  return pages.flatMap((page, index) => (index > 0 && page - pages[index - 1] > 1 ? [null, page] : [page]))
}

export function pagingOf(page: ResultPage | null, offset: number, pageSize: number) {
  const current = Math.floor(offset / pageSize) + 1
  // Covers a page not loaded yet as well as one without a total. The number of pages is unknown,
  // so only the current one is listed.
  if (page?.total === undefined) {
    const hasNext = page?.has_more === true || resultPageRows(page).length === pageSize
    return { current, hasNext, pages: [current], isOnlyPage: false }
  }
  const count = pageCountOf(page.total, pageSize)
  return {
    current,
    hasNext: current < count,
    pages: pageList(current, count),
    isOnlyPage: count === 1 && current === 1,
  }
}

export function accountFigures(run: UnknownRecord): { label: string; value: string }[] {
  const metrics = objectOrEmpty(run.metrics)
  // The later spread wins, so a key in the metrics replaces the run's even when its value there is
  // null.
  const summary = { ...objectOrEmpty(run.account_summary), ...objectOrEmpty(metrics.account_summary) }
  const figure = (label: string, amount: unknown) => ({ label, value: formatYuanGrouped(amount) })
  const fee = figure('手续费', summary.total_fee)
  return run.market === 'future'
    ? [figure('市值', summary.market_value), figure('保证金', summary.margin), fee]
    : [figure('最终权益', metrics.final_equity ?? summary.final_equity), fee]
}
