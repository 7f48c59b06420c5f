/** The two markets number their order states differently: "待报" is 0 for futures and 3 for stocks. */
import type { SimulationMarket } from '../api/records'

/** The filter offers the states in this order. */
const FuturesOrderStatusLabels = new Map([
  [0, '待报'],
  [1, '已报(在途)'],
  [2, '全部成交'],
  [3, '已撤'],
  [4, '部成在队列'],
  [6, '未成在队列'],
  [7, '未成已离队'],
  [8, '未触发'],
  [10, '已失效'],
  [-1, '废单/拒单'],
])

const StockOrderStatusLabels = new Map([
  [1, '已报'],
  [2, '全部成交'],
  [3, '待报'],
  [4, '部分成交'],
  [5, '待撤'],
  [6, '撤单处理中'],
  [7, '已撤'],
  [8, '部成部撤'],
  [9, '拒单'],
])

export const OrderStatusLabels: Record<SimulationMarket, ReadonlyMap<number, string>> = {
  future: FuturesOrderStatusLabels,
  stock: StockOrderStatusLabels,
}

/** From 1001 on an order was rejected, from 2001 on it was cancelled. */
export const StockOrderRejectReasons: Readonly<Record<string, string>> = {
  1001: '账户不存在或账户索引无效',
  1002: '证券代码不存在或证券索引无效',
  1003: '证券代码与交易市场不匹配',
  1004: '委托价格或数量无效',
  1005: '可用持仓不足',
  1006: '证券停牌',
  1007: '委托价格不符合最小变动价位',
  1008: '价格超涨停',
  1009: '价格超跌停',
  1010: '数量非100股整数倍',
  1011: '可用资金不足',
  1012: '可用持仓不足',
  2001: '用户主动撤单',
  2002: '交易日切换或实例重置时系统撤单',
  2003: '下单时盘口无有效报价，撮合系统自动撤单',
  2004: '即时成交类订单未全部成交，剩余数量自动撤单',
  2005: '全额成交或撤销订单的可成交数量不足，撮合系统自动撤单',
}
