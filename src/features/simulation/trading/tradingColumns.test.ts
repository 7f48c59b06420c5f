/*
 * Runs small records through `tradingColumns` and `tableRows` together, so a change to a column, a
 * reading rule or a number format shows up as a changed cell text. Separate cases cover what the
 * order cell opens, when figures get a tone, and how the estimated widths add up.
 */
import { expect, it } from 'vitest'
import { columnWidth, tableRows, type SimulationColumn } from '../table/columns'
import { tradingColumns } from './tradingColumns'

// The expected string lists the cell texts in column order. In the first case `openCost` comes
// without `accumulateProfit`, so cost and profit fall back to -200 and 5: the rate is 5 / 200 =
// 2.50%, and the margin share is 80 / 1000 = 8.00%.
it.each([
  [
    'positions',
    'future',
    {
      contractCode: 'AU',
      position: -2,
      tdPosition: 1,
      price: '797',
      openCost: 9,
      positionCost: -200,
      holdingPnl: 5,
      margin: 80,
    },
    'AU|空|2|-|1 / 0|¥ 797.00|—|¥ -200.00|—|¥ 5.00|2.50%|¥ 80.00|8.00%',
  ],
  [
    'positions',
    'future',
    { direction: 0, position: -1, openCost: 0, accumulateProfit: 3 },
    '-|多|1|-|-|-|—|¥ 0.00|—|¥ 3.00|-|-|-',
  ],
  [
    'positions',
    'stock',
    { contractCode: '600000.SH', volume: 0, floatPnlRate: '0.1' },
    '600000.SH|-|0|-|-|-|—|—|—|—|-|10.00%',
  ],
  [
    'orders',
    'future',
    { effect: '0', price: 0, status: 0, orderId: 0, date: '', tradeDate: 'd' },
    '-|买|平仓|市价|-|-|待报|-|-|d',
  ],
  ['orders', 'future', { side: '卖', price: 1, status: 5, message: ' 略 ' }, '-|卖|开仓|¥ 1.00|-|-|5|-|略|-'],
  [
    'orders',
    'stock',
    { direction: 'sell', status: '9', errCode: 1012, message: 'm' },
    '-|-|卖出|市价|-|-|拒单|可用持仓不足|-',
  ],
  ['orders', 'stock', { side: 0, direction: 1, status: 3, errMsg: 'e' }, '-|-|买入|市价|-|-|待报|待报|-'],
  [
    'trades',
    'future',
    { direction: 1, closePnlOpenBasisPrice: 790, gmtCreateTime: '09:31:05', tradeDate: '2024-05-06' },
    '-|买|平仓|¥ 790.00|—|-|-|—|-|2024-05-06 09:31:05',
  ],
  [
    'trades',
    'future',
    { contractCode: 'T2506', direction: 1, closePnlOpenBasisPrice: 108.355, price: 108.345, closePnl: -100 },
    'T2506|买|平仓|¥ 108.355|¥ 108.345|-|-|¥ -100.00|-|-',
  ],
  [
    'positions',
    'future',
    { contractCode: 'T2506', position: 3, price: 108.35166666666667, lastPrice: 108.345 },
    'T2506|多|3|-|-|¥ 108.3517|¥ 108.345|-|—|—|-|-|-',
  ],
  ['trades', 'stock', { price: 10.5, volume: '200', gmtCreate: 't' }, '-|-|-|买入|¥ 10.50|200|¥ 2,100.00|-|t'],
] as const)('shows the %s of a %s account: %j', (kind, market, record, expected) => {
  const [{ cells }] = tableRows([record], tradingColumns(kind, market, 1000))
  expect(cells.map(cell => cell.text).join('|')).toBe(expected)
})

it('opens the trade id behind an order id, and nothing behind a placeholder', () => {
  // Index 8 is the order id column of the futures trades, so inserting a column before it shifts
  // this test.
  const rows = tableRows([{ orderId: 'o1', tradeId: 't1' }, { orderId: 'o2' }, {}], tradingColumns('trades', 'future'))
  expect(rows.map(({ cells }) => cells[8].opensDialog && cells[8].hoverText)).toEqual(['成交号: t1', 'o2', false])
})

it('tones figures except in a trading table', () => {
  const column: SimulationColumn = { key: 'pnl', label: '盈亏', format: 'drawdown', tone: 'sign' }
  const shown = (columns: SimulationColumn[]) =>
    tableRows([{ pnl: 0.1 }, { pnl: -0.2 }, { pnl: '1' }], columns).map(({ cells: [cell] }) => [cell.text, cell.tone])
  // The drawdown format drops the sign but the tone reads the raw value, so -0.2 is "20.00%" and
  // still negative. The string '1' counts as no figure.
  expect(shown([column])).toEqual([
    ['10.00%', 'positive'],
    ['20.00%', 'negative'],
    ['—', undefined],
  ])
  expect(shown([{ ...column, tableKind: 'trading' }])[0]).toEqual(['10.00%', undefined])
})

it('makes no column narrower than its label', () => {
  // Five wide characters at 12, four narrow ones at 7 and 24 of padding make 112, which beats the
  // given width of 60.
  expect(columnWidth({ key: 'a', label: '品种集中度 HHI', width: 60 })).toBe(112)
  // Thirteen columns at the default of 105.
  expect(tradingColumns('positions', 'future').reduce((sum, column) => sum + columnWidth(column), 0)).toBe(1365)
})
