import type { ResultPage } from '@/services/api/records/research'
import { groupThousands, NO_VALUE } from '@/utils/text'
import { filledText, objectOrEmpty, recordsIn, toNumberOrNull, type UnknownRecord } from '@/utils/values'
import { valueText } from '../../../results/format/looseValues'
import { roundedMagnitude } from '../../../results/format/numberText'
import { formatResearchTime } from '../../../results/format/researchTime'
import { resultPageRows } from '../../../results/resultPages'

export const DividendColumns = ['到账日期', '标的', '持股数量', '每股金额', '实收金额']

const PER_SHARE_DECIMALS = 12

/** At least two decimals and at most `decimals`. A loss that rounds to zero keeps its sign. */
export function formatYuanTrimmed(value: unknown, decimals = 2): string {
  const amount = toNumberOrNull(value)
  if (amount === null) return NO_VALUE
  const [whole, fraction = ''] = roundedMagnitude(amount, decimals).split('.')
  return `${amount < 0 ? '-' : ''}¥${groupThousands(whole)}.${fraction.replace(/0+$/, '').padEnd(2, '0')}`
}

/** The dividends of the first summary that lists any, even an empty list; null when none does. */
export function dividendsIn(summaries: unknown[]): UnknownRecord[] | null {
  const list = summaries.map(summary => objectOrEmpty(summary).cash_dividends).find(Array.isArray)
  return list ? recordsIn(list as unknown).filter(({ symbol }) => filledText(symbol)) : null
}

export function dividendsFromPage(page: ResultPage, runId: string): UnknownRecord[] | null {
  if (page.run_id !== runId || page.field !== 'account_summary') return null
  return dividendsIn([page.data, page.rows, resultPageRows(page)].flat())
}

/** In the order of `DividendColumns`. */
export function dividendCells({ credit_date, symbol, quantity, per_share, amount }: UnknownRecord): string[] {
  return [
    formatResearchTime(credit_date),
    valueText(symbol),
    valueText(quantity) || NO_VALUE,
    formatYuanTrimmed(per_share, PER_SHARE_DECIMALS),
    formatYuanTrimmed(amount),
  ]
}
