/** Made-up background on an instrument. */
import type { MarketContextItem } from '../../src/services/api/records/market'
import { addDays } from '../core/time'
import { dominantContract, instrumentRecord } from '../prices/instrumentRoutes'
import type { Instrument } from '../prices/instruments'
import { trait } from './quotes'

/**
 * Sections are built per market from figures drawn by symbol and key, so repeated calls agree and
 * only the dates follow the day. An index has no entry in the table; the market routes refuse it
 * before they get here.
 */
export function contextOf(instrument: Instrument, day: string) {
  // Ranges that end above 1000 give whole numbers, smaller ones two decimals. A negative daysAgo
  // lies ahead: the unlock's -40 dates it 40 days after the given day.
  const figure = (key: string, unit: string, from: number, to: number, daysAgo = 1): MarketContextItem => ({
    key,
    value: Number(trait(instrument, key, from, to).toFixed(to > 1000 ? 0 : 2)),
    value_unit: unit,
    date: `${addDays(day, -daysAgo)}T00:00:00`,
  })
  // The change is at most 4% of the value either way: a value of 5,000,000 with a draw of 0.01
  // changes by 50,000. The key gets a prefix so that this draw differs from the one behind the
  // value.
  const moving = (item: MarketContextItem) => ({
    ...item,
    change: Math.round(item.value! * trait(instrument, `change ${item.key}`, -0.04, 0.04)),
  })

  const margin = { ...moving(figure('margin', 'currency', 2e8, 9e9)), detail: '融资余额' }
  // Functions rather than ready objects, so that the dominant contract is looked up for futures
  // alone.
  const sectionsByMarket: Record<string, () => Record<string, MarketContextItem[]>> = {
    stock: () => ({
      risks: [
        { ...figure('pledge', 'ratio', 1, 18, 6), detail: '控股股东' },
        { ...figure('unlock', 'shares', 2e6, 9e7, -40), detail: '定向增发机构配售股份上市流通', severity: 'warning' },
      ],
      events: [
        {
          key: 'dividend',
          text: '已实施',
          detail: '年度利润分配方案，以总股本为基数派发现金红利',
          date: addDays(day, -70),
        },
        { ...figure('repurchase', 'currency', 5e7, 8e8, 21), text: '实施中', detail: '用于员工持股计划' },
      ],
      flows: [margin, { ...moving(figure('northbound', 'shares', 1e7, 4e8)), ratio: 3.2 }],
    }),
    etf: () => ({ risks: [], events: [], flows: [margin] }),
    future: () => ({
      fundamentals: [
        figure('basis', '', -40, 90),
        moving(figure('inventory', 'quantity', 8e4, 6e6, 3)),
        moving(figure('warehouse_receipt', 'quantity', 4e3, 2e5)),
      ],
      positions: [{ ...figure('long_short', '', 0.8, 1.25), detail: '前 20 名会员' }],
      contracts: [{ key: 'dominant_contract', text: dominantContract(instrument) }],
    }),
  }

  // The list keeps the order in which the sections are written above, and empty ones stay in it
  // with no items.
  const sections = Object.entries(sectionsByMarket[instrument.market]()).map(([key, items]) => ({ key, items }))
  return { ...instrumentRecord(instrument), partial: false, sections }
}
