/*
 * Runs fetchAllResultRows against a fake page reader, then compares whole file texts from
 * buildRecordsFile, including the byte order mark, quoting and line ends. The paging cases go
 * through readAll, which can spoil the page at offset 500. The file cases pass small hand-made
 * rows, so an expected text shows which columns appeared and how a missing value is written.
 */
import { describe, expect, it } from 'vitest'
import type { ResultPage } from '@/services/api/records/research'
import { fetchAllResultRows } from './allResultRows'
import { numberCell } from './csv'
import { buildRecordsFile } from './recordsFile'

describe('reading all rows', () => {
  // 1234 rows make two full pages of 500 and a rest of 234, so the page at offset 500 has rows
  // both before and after it.
  const trades = Array.from({ length: 1234 }, (_, index) => index)

  // The overrides reach just the page at offset 500: by then the first page has fixed the known
  // total. `limits` collects the requested sizes in call order.
  function readAll(secondPage: Partial<ResultPage> = {}, limits: number[] = []) {
    async function readPage(offset: number, limit: number) {
      limits.push(limit)
      const items = trades.slice(offset, offset + limit)
      const page = { run_id: 'r', field: 'trades', offset, total: 1234, has_more: offset + limit < 1234, items }
      return offset === 500 ? { ...page, ...secondPage } : page
    }
    return fetchAllResultRows('r', 'trades', readPage, () => true)
  }

  // An available_from of 0 outweighs partial, because no row before the start is missing.
  it('asks for exactly the rest at the end', async () => {
    const limits: number[] = []
    expect(await readAll({ partial: true, available_from: 0 }, limits)).toEqual(trades)
    expect(limits).toEqual([500, 500, 234])
  })

  // A total of 1235 contradicts the 1234 of the first page, 501 items exceed the limit of 500, an
  // empty page while rows remain would loop forever, and an undefined has_more is not the expected
  // true.
  it.each<[Partial<ResultPage>, string]>([
    [{ run_id: 'other' }, '归属或位置不匹配'],
    [{ offset: 0 }, '归属或位置不匹配'],
    [{ total: 1235 }, '总数变化'],
    [{ available_from: 3 }, '缺少前序数据'],
    [{ partial: true }, '缺少前序数据'],
    [{ items: [] }, '不完整'],
    [{ items: trades.slice(0, 501) }, '不完整'],
    [{ has_more: undefined }, '不完整'],
  ])('refuses a page that cannot be trusted (%#)', (page, text) => expect(readAll(page)).rejects.toThrow(text))
})

describe('the files', () => {
  // A figure that is no plain numeral falls back to textCell, which looks past the space and
  // control character in the second case to find the plus sign.
  it.each([
    ['=SUM(A1)', "'=SUM(A1)"],
    [' \u0001+1a', "' \u0001+1a"],
    ['＝1', "'＝1"],
    ['-1+2', "'-1+2"],
    [' -12.5 ', '-12.5'],
    [null, '—'],
  ])('write the figure %j as %j', (value, cell) => expect(numberCell(value)).toBe(cell))

  // No trade has an order_id, so that column is absent, while fee_raw adds its own. The slash and
  // colon of the id become hyphens in the file name.
  it('hold trades with the optional columns that any of them fills', () => {
    const trade = { ts: 't', symbol: 'A', side: 'buy', price: -1, qty: 2, fee_raw: '0.5', remark: '@"x"' }
    expect(buildRecordsFile({ id: 'a/b:c' }, 'trades', [trade])).toEqual({
      name: '交易时间线-a-b-c.csv',
      text: `\ufeff时间,标的,方向,价格,数量,手续费,原始手续费,备注\r\n"t","A","买入","-1","2","—","0.5","'@""x"""\r\n`,
    })
  })

  // The blank symbol gives way to the code, and ' SHORT' matches after trimming and lowering.
  it('name the direction of a futures position', () => {
    const row = { symbol: ' ', code: 'RB', direction: ' SHORT', trade_count: 3, pnl: -5 }
    const { text } = buildRecordsFile({ id: 'r', market: 'future' }, 'symbol_performance', [row])
    expect(text).toBe('\ufeff代码,名称,期货方向,交易笔数,最终收益\r\n"RB","—","空头","3","-5"\r\n')
  })

  // A text file needs no apostrophe before '=plain', a message of 0 still counts as present, and
  // an entry without a message is written whole.
  it('hold the log as bare lines', () => {
    const entries = ['=plain', { level: 'warning', message: 'x' }, { ts: 't', msg: 0 }, { a: 1 }]
    expect(buildRecordsFile({ id: 'r' }, 'logs', entries).text).toBe('=plain\n[WARN] x\n[t] 0\n{"a":1}')
  })
})
