import type { ResultField, ResultPage } from '@/services/api/records/research'
import type { IsWanted } from '@/stores/requestGuard'
import { resultPageRows } from '../../results/resultPages'

type ReadPage = (offset: number, limit: number) => Promise<ResultPage>

const PAGE_SIZE = 500

function lacksEarlierRows({ available_from, partial, field }: ResultPage): boolean {
  if (available_from !== undefined) return available_from !== 0
  // Returns by symbol are totals, so even a partial list has no beginning to miss.
  return partial === true && field !== 'symbol_performance'
}

/** Every row of a result, or a failure: a file that silently lacks rows would be taken for the whole record. */
export async function fetchAllResultRows(
  runId: string,
  field: ResultField,
  readPage: ReadPage,
  isWanted: IsWanted,
): Promise<unknown[]> {
  const rows: unknown[] = []
  let knownTotal: number | undefined

  while (knownTotal === undefined || rows.length < knownTotal) {
    const offset = rows.length
    const limit = Math.min(PAGE_SIZE, (knownTotal ?? Infinity) - offset)
    const page = await readPage(offset, limit)
    if (!isWanted()) throw new Error('已离开本次导出')

    if (page.run_id !== runId || page.field !== field || page.offset !== offset) {
      throw new Error('结果分页归属或位置不匹配，请重试导出')
    }
    const { total = -1 } = page
    if (!Number.isSafeInteger(total) || total < 0 || total !== (knownTotal ?? total)) {
      throw new Error('导出期间结果总数变化，请稍后重试')
    }
    if (lacksEarlierRows(page)) throw new Error('完整结果缺少前序数据，请稍后重试')

    const pageRows = resultPageRows(page)
    const end = offset + pageRows.length
    const hasMore = end < total
    if ((hasMore && end === offset) || pageRows.length > limit || end > total || page.has_more !== hasMore) {
      throw new Error('结果分页不完整，请重试导出')
    }
    knownTotal = total
    rows.push(...pageRows)
  }
  return rows
}
