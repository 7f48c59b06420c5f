/*
 * Defines the columns of the positions, orders and trades tables for a futures and a stock
 * account. `tradingColumns` picks one list by market and kind and adds the settings that act for
 * the whole table. A column's `format` gets the value under its key and the whole record, and many
 * ignore the first because the answer depends on several fields, which the rules in `tradeRules`
 * read. Two placeholders are in use: "-" for a missing text or optional figure, "—" where the
 * number formatters receive null.
 */
import { isFilled, isPresent, trimmedText, valueText } from '@/features/research/results/format/looseValues'
import type { UnknownRecord } from '@/utils/values'
import { toNumberOrNull } from '@/utils/values'
import type { SimulationMarket } from '../api/records'
import { formatPercent, formatPercentOrDash, formatPrice, formatYuan } from '../format/numbers'
import { NO_TEXT, type SimulationColumn } from '../table/columns'
import {
  isBuy,
  isLongPosition,
  isOpenEffect,
  orderStatusLabel,
  orderStatusTone,
  positionCostAndPnl,
  stockOrderMessage,
  tradeTimeText,
} from './tradeRules'

export type TradingTable = 'positions' | 'orders' | 'trades'

/**
 * A 0 stays visible as "0", which quantities need; `codeText` turns it into the hyphen.
 */
const textOrHyphen = (value: unknown) => valueText(value) || NO_TEXT
/** For codes and names, where 0 means "none". */
const codeText = (value: unknown) => textOrHyphen(value || null)
const formatYuanValue = (value: unknown) => formatYuan(toNumberOrNull(value))
const formatPriceValue = (value: unknown) => formatPrice(toNumberOrNull(value))
/**
 * The optional variants show "-" for a missing value, while `formatPriceValue` and
 * `formatYuanValue` alone would show "—".
 */
const formatOptionalPrice = (value: unknown) => (isPresent(value) ? formatPriceValue(value) : NO_TEXT)
const formatOptionalYuan = (value: unknown) => (isPresent(value) ? formatYuanValue(value) : NO_TEXT)
/**
 * A missing effect or the number 0 is an opening; any other value, even the string '0', reads as
 * closing.
 */
const effectText = (effect: unknown) => (isOpenEffect(effect) ? '开仓' : '平仓')

/**
 * The order of the keys is the order of preference, and an empty text is passed over: `date: ''`
 * with `tradeDate: 'd'` gives "d". The column's own value is ignored, so its key has to be
 * repeated among the arguments if it should count.
 */
function firstText(...keys: string[]) {
  return (_: unknown, row: UnknownRecord) => textOrHyphen(keys.map(key => row[key]).find(isFilled))
}

/**
 * A whole of null or 0 gives the hyphen, which also keeps the division from running on zero. A
 * part of 0 is still a share and is formatted.
 */
function shareText(part: number | null, whole: number | null): string {
  return part !== null && whole ? formatPercent(part / whole) : NO_TEXT
}

/**
 * The cost of a short position can be negative, so its size is used and the rate keeps the sign of
 * the profit: 5 on a cost of -200 is 2.50%, not -2.50%.
 */
function profitRateText(row: UnknownRecord): string {
  const { cost, pnl } = positionCostAndPnl(row)
  return shareText(pnl, Math.abs(cost ?? 0))
}

/**
 * One known part is enough, and the other then counts as 0: a `tdPosition` of 1 alone gives "1 /
 * 0".
 */
function todayAndYesterdayText({ tdPosition, ydPosition }: UnknownRecord): string {
  return isPresent(tdPosition ?? ydPosition) ? `${tdPosition ?? 0} / ${ydPosition ?? 0}` : NO_TEXT
}

/**
 * A reported amount wins, even 0. Otherwise price times volume stands in, as 10.5 × '200' =
 * 2,100.00, and null remains when either is no number.
 */
function tradeAmount(row: UnknownRecord): unknown {
  const [price, volume] = [row.price, row.volume].map(toNumberOrNull)
  return row.amount ?? (price !== null && volume !== null ? price * volume : null)
}

/**
 * Text and badge both ask `isBuy` with the whole record, so they cannot disagree, and a stock
 * record that has `direction` but no `side` is still read.
 */
function sideColumn(market: SimulationMarket): SimulationColumn {
  const [label, buy, sell] = market === 'future' ? ['买卖', '买', '卖'] : ['方向', '买入', '卖出']
  return {
    key: 'side',
    label,
    format: (_, row) => (isBuy(row, market) ? buy : sell),
    badge: (_, row) => (isBuy(row, market) ? 'positive' : 'negative'),
  }
}

/**
 * A code without a label is shown as the number itself, and one without a tone gets the amber
 * badge. A missing status gives "-", also in amber.
 */
function statusColumn(market: SimulationMarket): SimulationColumn {
  return {
    key: 'status',
    label: market === 'future' ? '订单状态' : '状态',
    format: status => orderStatusLabel(status, market),
    badge: status => orderStatusTone(status, market),
  }
}

const orderPriceColumn: SimulationColumn = {
  key: 'price',
  label: '价格',
  // A price that is missing, unreadable, 0 or below marks a market order, so no figure is shown
  // for it.
  format: price => ((toNumberOrNull(price) ?? 0) > 0 ? formatPriceValue(price) : '市价'),
}

/**
 * A function, unlike the other lists, because the margin share in its last column needs the equity
 * of the account.
 */
const futuresPositions = (equity: number | null): SimulationColumn[] => [
  { key: 'contractCode', label: '合约代码', format: textOrHyphen },
  {
    key: 'direction',
    label: '方向',
    // A `direction` decides before the sign of `position`: 0 with a position of -1 is still long.
    // That is why the lot count in the next column drops its sign.
    format: (_, row) => (isLongPosition(row) ? '多' : '空'),
    badge: (_, row) => (isLongPosition(row) ? 'positive' : 'negative'),
  },
  { key: 'position', label: '总持仓', format: lots => String(Math.abs(toNumberOrNull(lots) ?? 0)) },
  { key: 'availPosition', label: '可平', format: textOrHyphen },
  { key: 'tdPosition', label: '今/昨', format: (_, row) => todayAndYesterdayText(row) },
  { key: 'price', label: '开仓均价', format: formatOptionalPrice, help: '原始建仓均价，可与成交记录手算核对' },
  { key: 'lastPrice', label: '最新价', format: formatPriceValue },
  {
    key: 'openCost',
    label: '开仓成本',
    // Cost, profit and rate all go through `positionCostAndPnl`, so they come from the same pair
    // of fields. Reading `row.openCost` here could set a cost beside a profit counted on another
    // basis.
    format: (_, row) => formatOptionalYuan(positionCostAndPnl(row).cost),
    help: '累计开仓成交额，跨日连续，不因盯市重置',
  },
  { key: 'marketValue', label: '持仓市值', format: formatYuanValue },
  {
    key: 'accumulateProfit',
    label: '持仓盈亏',
    format: (_, row) => formatYuan(positionCostAndPnl(row).pnl),
    help: '持仓市值 − 开仓成本（连续口径）',
  },
  { key: 'profitRate', label: '盈亏率', format: (_, row) => profitRateText(row), help: '持仓盈亏 ÷ 开仓成本' },
  { key: 'margin', label: '保证金', format: formatOptionalYuan },
  {
    key: 'marginRatio',
    label: '保证金占比',
    format: (_, row) => shareText(toNumberOrNull(row.margin), equity),
    help: '该仓位保证金 ÷ 账户权益',
  },
]

/**
 * Stock records carry their cost, profit and rate ready-made, so nothing is derived here. The rate
 * is a fraction: '0.1' shows as 10.00%.
 */
const stockPositions: SimulationColumn[] = [
  { key: 'symbol', label: '证券代码', format: firstText('symbol', 'contractCode') },
  { key: 'securityName', label: '证券名称', format: codeText },
  { key: 'volume', label: '总持仓', format: textOrHyphen },
  { key: 'sellable', label: '可卖', format: textOrHyphen },
  { key: 'tdPosition', label: '今仓', format: textOrHyphen },
  { key: 'frozenPosition', label: '冻结', format: textOrHyphen },
  { key: 'costPrice', label: '成本价', format: formatPriceValue },
  { key: 'lastPrice', label: '最新价', format: formatPriceValue },
  { key: 'holdCost', label: '持仓成本', format: formatYuanValue },
  { key: 'marketValue', label: '持仓市值', format: formatYuanValue },
  { key: 'floatPnl', label: '持仓浮盈', format: formatOptionalYuan },
  { key: 'floatPnlRate', label: '盈亏率', format: rate => (isPresent(rate) ? formatPercentOrDash(rate) : NO_TEXT) },
]

/**
 * Orders tell opening from closing by `effect`; the futures trades further down use `direction`
 * for the same text.
 */
const futuresOrders: SimulationColumn[] = [
  { key: 'orderBookId', label: '合约代码', format: codeText },
  sideColumn('future'),
  { key: 'effect', label: '开平', format: effectText },
  orderPriceColumn,
  { key: 'quantity', label: '委托手数', format: textOrHyphen },
  { key: 'filledQuantity', label: '已成交手数', format: textOrHyphen },
  statusColumn('future'),
  { key: 'orderId', label: '订单号', format: codeText },
  { key: 'message', label: '详细说明', format: text => trimmedText(text) || NO_TEXT, details: true, detailWidth: 160 },
  { key: 'dateTime', label: '委托时间', format: firstText('dateTime', 'date', 'tradeDate') },
]

/**
 * The message is worked out from several fields of the record, so a rejected order can show the
 * reason for its error code even when `message` says something else.
 */
const stockOrders: SimulationColumn[] = [
  { key: 'orderId', label: '订单号', format: codeText },
  { key: 'symbol', label: '证券代码', format: firstText('symbol', 'orderBookId') },
  sideColumn('stock'),
  orderPriceColumn,
  { key: 'quantity', label: '委托数量', format: textOrHyphen },
  { key: 'filledQuantity', label: '已成交', format: textOrHyphen },
  statusColumn('stock'),
  { key: 'message', label: '详细说明', format: (_, row) => stockOrderMessage(row), details: true, detailWidth: 288 },
  { key: 'dateTime', label: '委托时间', format: firstText('dateTime', 'tradeDate') },
]

const futuresTrades: SimulationColumn[] = [
  { key: 'contractCode', label: '合约代码', format: codeText },
  sideColumn('future'),
  { key: 'direction', label: '开平', format: effectText },
  {
    key: 'closePnlOpenBasisPrice',
    label: '开仓均价',
    // An opening trade has no earlier opening price to compare with, so it shows the hyphen
    // whatever the field holds.
    format: (price, row) => (isOpenEffect(row.direction) ? NO_TEXT : formatOptionalPrice(price)),
  },
  { key: 'price', label: '成交价', format: formatPriceValue },
  { key: 'volume', label: '持仓手数', format: textOrHyphen },
  { key: 'cost', label: '手续费', format: formatOptionalYuan },
  { key: 'closePnl', label: '平仓盈亏', format: formatYuanValue },
  {
    key: 'orderId',
    label: '订单号',
    format: codeText,
    details: true,
    // Without a trade id the hover text falls back to the order id. With one, the dialog opens
    // even if the cell itself shows "-".
    tooltip: (_, row) => (row.tradeId ? `成交号: ${row.tradeId}` : undefined),
  },
  { key: 'gmtCreateTime', label: '成交时间', format: (_, row) => tradeTimeText(row, 'future') },
]

const stockTrades: SimulationColumn[] = [
  { key: 'tradeNo', label: '成交号', format: codeText },
  { key: 'orderId', label: '订单号', format: codeText },
  { key: 'symbol', label: '证券代码', format: firstText('symbol', 'orderBookId', 'contractCode') },
  sideColumn('stock'),
  { key: 'price', label: '成交价', format: formatPriceValue },
  { key: 'volume', label: '成交数量', format: textOrHyphen },
  { key: 'amount', label: '成交额', format: (_, row) => formatOptionalYuan(tradeAmount(row)) },
  { key: 'commission', label: '手续费', format: formatOptionalYuan },
  { key: 'gmtCreateTime', label: '成交时间', format: (_, row) => tradeTimeText(row, 'stock') },
]

/** The equity is what the margin of a futures position is a share of. */
export function tradingColumns(
  kind: TradingTable,
  market: SimulationMarket,
  equity: number | null = null,
): SimulationColumn[] {
  const tables =
    market === 'future'
      ? { positions: futuresPositions(equity), orders: futuresOrders, trades: futuresTrades }
      : { positions: stockPositions, orders: stockOrders, trades: stockTrades }
  // The table-wide settings go on a copy of the first column. Most lists are module constants
  // shared between calls, so writing to the column itself would leak the settings into later
  // results.
  const [first, ...others] = tables[kind]
  const frame = kind === 'positions' ? { viewportHeight: 320 } : { viewportHeight: 310, scrollFrame: true }
  return [{ ...first, tableKind: 'trading', ...frame }, ...others]
}
