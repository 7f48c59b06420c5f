// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { describe, expect, it } from 'vitest'
import { detailEntries } from './detailEntries'
import NextDataTable from './NextDataTable.vue'

/**
 * Taken from the component itself, so a case whose props the table doesn't accept fails type
 * checking.
 */
type Props = InstanceType<typeof NextDataTable>['$props']

/**
 * Each mount gets its own Pinia, so no store state passes from one case to the next.
 */
const mountTable = (props: Props) => mount(NextDataTable, { props, global: { plugins: [createPinia()] } })

/**
 * Writes each row as its cell texts joined by a bar. The header has the row role too, so it comes
 * first: the lists [1, 2] and [3] give "1|2" for the numbered columns, then "1|2" and "3|—".
 */
function linesOf(table: ReturnType<typeof mountTable>): string[] {
  return table.findAll('[role=row]').map(row =>
    row
      .findAll('.grid__cell')
      .map(cell => cell.text())
      .join('|'),
  )
}

describe('the data table', () => {
  // Each case holds its name, the props to mount with and the expected lines, header included. A
  // missing or null value reads "—", except in the verbatim presentation, where it stays blank and
  // repeated column names are kept.
  it.each<[string, Props, string[]]>([
    ['numbers the columns of lists', { rows: [[1, 2], [3]] }, ['1|2', '1|2', '3|—']],
    ['hides book-keeping', { rows: [{ attempt: 2, price: 1 }, 'x'] }, ['价格|数值', '1|—', '—|x']],
    [
      'shows what it is told to',
      { rows: [{ attempt: 2, symbol: 'a' }], columns: ['symbol', 'attempt'], showSymbol: false },
      ['attempt', '2'],
    ],
    [
      'translates',
      {
        rows: [
          { indicator: 'factor.series.IC_mean', side: ['buy', 'x'], value: { total_return: 0.1 }, order_id: '1e5' },
        ],
      },
      ['指标|方向|数值|订单编号', 'IC 均值|买入、x|总收益：10.00%|1e5'],
    ],
    [
      'writes amounts of a strategy',
      { presentation: 'strategy-trades', rows: [{ symbol: 'a', profit: '12.3', fee: null, price: 0.805 }] },
      ['标的|最终收益|手续费|价格', 'a|12.30|—|0.805'],
    ],
    [
      'leaves a file as it is',
      {
        presentation: 'verbatim',
        columns: ['max_drawdown', 'side', 'side', 'owner'],
        rows: [[12.345678, 'buy', 'sell', null]],
      },
      ['max_drawdown|side|side|owner', '12.345678|buy|sell|'],
    ],
  ])('%s', (_, props, lines) => {
    expect(linesOf(mountTable(props))).toEqual(lines)
  })

  it('selects from the page that is shown, and leaves a page that is gone', async () => {
    // The 26 rows hold their own index and fill one page of 25, which leaves index 25 alone on the
    // second page. A selection of 25 therefore proves that the row came from the page in view and
    // not from the start of the list.
    const rows = Array.from({ length: 26 }, (_, index) => [index])
    const table = mountTable({ rows, columns: ['count'], selectableRows: true })
    await table.get('.pager__next').trigger('tap')
    expect(table.text()).toContain('2 / 2 · 共 26 条')
    await table.get('.grid__row--body').trigger('tap')
    // A row sent as a list is emitted as an object keyed by the given columns.
    expect(table.emitted('select')).toEqual([[{ count: 25 }]])

    // The table is still on its second page here, which ten rows no longer reach. Eleven lines are
    // the header and all ten rows, so it must have gone back to a page that exists.
    await table.setProps({ rows: rows.slice(0, 10) })
    expect(linesOf(table)).toHaveLength(11)
    expect(table.find('.pager').exists()).toBe(false)
  })

  it('colours gains and losses', () => {
    const table = mountTable({
      presentation: 'strategy-trades',
      rows: [{ profit: 1, direction: '卖平' }, { profit: 0 }],
    })
    // The second row's profit of 0 appears under neither tone, so zero counts as neither gain nor
    // loss.
    expect(
      ['positive', 'negative'].map(tone => table.findAll(`.grid__cell--${tone}`).map(cell => cell.text())),
    ).toEqual([['1.00'], ['卖平']])
  })

  it('says that it is empty only when nothing is being computed', async () => {
    const table = mountTable({ title: '分组收益', loading: true, loadingColumns: 40 })
    expect(table.get('[role=status]').attributes('aria-label')).toBe('分组收益正在计算')
    // Forty columns are asked for, but each of the five placeholder rows stops at 32 cells.
    expect(table.findAll('.research-loading__cell')).toHaveLength(5 * 32)
    await table.setProps({ loading: false })
    expect(table.text()).toContain('暂无记录')
  })
})

// Nested keys join into one label, and list entries are numbered from 1. The bytes are divided by
// 1024 twice, so 1572864 gives 1.5 MB. The last case expects no entries at all, because
// identifiers and owners are left out.
it.each<[unknown, string[]]>([
  [{ billing: { amount_cny: '1.20', status: 'settled' } }, ['计费 · 人民币金额=1.20', '计费 · 状态=已结算']],
  [{ memory_bytes: 1572864, used_bytes: null, usage_complete: true }, ['内存=1.5 MB', '已用空间=—', '用量完整=是']],
  [{ diagnostics: [{ message: 'constructor' }, 'b'] }, ['诊断 · 1. 说明=constructor', '诊断 · 2. =b']],
  [{ request_id: 'x', owner: { id: 1 } }, []],
])('lists the details of %j', (value, entries) => {
  expect(detailEntries(value).map(({ label, text }) => `${label}=${text}`)).toEqual(entries)
})
