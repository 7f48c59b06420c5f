import { randomBytes } from 'node:crypto'
import type { Fields } from '../../core/body'
import { Bytes, Refusal, type Call } from '../../core/routes'
import type { Area } from '../area'
import { equityChart } from '../engine/backtestCurve'
import { RecordPaths, type Words } from '../kinds'
import type { Entry, ResearchState } from '../state'
import { MAX_POINTS } from './resultRoutes'
import { booksOf, runRecord } from './runRecords'

const SHARE_PAGE =
  '<!doctype html><meta charset="utf-8"><title>分享的结果</title><p>分享页由正式服务提供，本地网关只生成链接。</p>'

const FactorFields = [
  'params',
  'performance_preview',
  'factor_data',
  'group_return_summary',
  'return_chart',
  'ic_charts',
]

/** What anybody with the link may see: never the source, nor what the run cost. */
function publicResult(state: ResearchState, run: Entry): Fields {
  const record = runRecord(run)
  const head = { title: run.frozen?.asset.title ?? record.title, market: record.market, metrics: record.metrics }
  if (run.kind === 'factor_analysis')
    return { ...head, ...Object.fromEntries(FactorFields.map(name => [name, record[name]])) }
  if (!run.frozen) return head

  const books = booksOf(state, run.frozen)
  const { period_start, period_end, frequency, standard_symbol, init_balance } = books.input.parameters
  const chart = equityChart(books, MAX_POINTS)
  return {
    ...head,
    period_start,
    period_end,
    frequency,
    benchmark: standard_symbol,
    initial_balance: init_balance,
    chart,
  }
}

export function serveSharePage({ routes }: Area): void {
  routes.addPublic('GET', '/mirt/share/:kind/:token', () => new Bytes('text/html; charset=utf-8', SHARE_PAGE))
}

export function serveShares({ routes, state }: Area, words: Words): void {
  const path = `${RecordPaths[words.run]}/:run/share`
  const runOf = ({ user, params }: Call) => state.ownEntry(user.id, words.run, params.run)

  routes.add('POST', path, call => {
    const run = runOf(call)
    if (run.value.status !== 'succeeded' || run.value.tuning_id)
      throw new Refusal(422, 'run_not_shareable', '只有成功的运行才能分享')
    run.shareToken ??= randomBytes(16).toString('base64url')
    return { token: run.shareToken, result: publicResult(state, run) }
  })

  routes.add('DELETE', path, call => {
    runOf(call).shareToken = undefined
  })
}
