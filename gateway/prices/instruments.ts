/** What is traded on the made-up market. The names are familiar ones; every price is invented. */

export type Market = 'stock' | 'etf' | 'future'
export type Size = 'large' | 'mid' | 'small'

/**
 * The symbol also seeds the price path and names the remembered series, so no two instruments may
 * share one, and a changed symbol gets a different history.
 */
export interface Instrument {
  /** For a future the continuous symbol, such as "RB_DOMINANT.SHFE". */
  symbol: string
  name: string
  /**
   * Indices stand outside `Market`, yet they have price series like everything else.
   */
  market: Market | 'index'
  exchange: string
  /** Instruments of one sector move together. */
  sector: string
  /** The level around which the price wanders. */
  basePrice: number
  /**
   * Prices are rounded to multiples of this and never fall below one tick.
   */
  tick: number
  /** Units per contract; 1 for everything but futures. */
  multiplier: number
  /** Stocks: decides the index that it belongs to. */
  size?: Size
  /** Futures: the product's letters. */
  product?: string
  tradingHours?: string
}

/** Rows are parted by commas, their cells by blanks. */
function rowsOf(table: string): string[][] {
  // Trimming removes the line breaks and indents of the tables. Since blanks part the cells, no
  // name may contain one.
  return table.split(',').map(row => row.trim().split(/\s+/))
}

/**
 * Builds the instruments whose tables have four cells: symbol, name, sector and price. Futures
 * have more cells and are built separately.
 */
function listed(market: Instrument['market'], tick: number, table: string, size?: Size): Instrument[] {
  return rowsOf(table).map(([symbol, name, sector, price]) => {
    // The exchange follows from the symbol's ending; whatever does not end in ".SH" counts as
    // SZSE.
    const exchange = symbol.endsWith('.SH') ? 'SSE' : 'SZSE'
    return { symbol, name, market, exchange, sector, basePrice: Number(price), tick, multiplier: 1, size }
  })
}

/**
 * The sector text is the key of the shared sector movement, so it must be spelt alike in all
 * tables. Large stocks also get a higher usual turnover than the other two sizes, 2e9 against 3e8.
 */
const LargeStocks = `
  600000.SH 浦发银行 金融 10, 600036.SH 招商银行 金融 38, 601318.SH 中国平安 金融 52, 000001.SZ 平安银行 金融 12,
  600030.SH 中信证券 金融 25, 601398.SH 工商银行 金融 6, 600519.SH 贵州茅台 消费 1500, 000858.SZ 五粮液 消费 140,
  600887.SH 伊利股份 消费 29, 000333.SZ 美的集团 消费 68, 000651.SZ 格力电器 消费 42, 603288.SH 海天味业 消费 44,
  600276.SH 恒瑞医药 医药 50, 300760.SZ 迈瑞医疗 医药 260, 603259.SH 药明康德 医药 72, 600436.SH 片仔癀 医药 220,
  002415.SZ 海康威视 科技 32, 002475.SZ 立讯精密 科技 38, 688981.SH 中芯国际 科技 75, 000063.SZ 中兴通讯 科技 33,
  002230.SZ 科大讯飞 科技 48, 300750.SZ 宁德时代 制造 240, 002594.SZ 比亚迪 制造 105, 601012.SH 隆基绿能 制造 19,
  600031.SH 三一重工 制造 18, 601899.SH 紫金矿业 资源 18, 601088.SH 中国神华 资源 38, 600028.SH 中国石化 资源 6,
  600900.SH 长江电力 资源 28, 600309.SH 万华化学 资源 72`

const MidStocks = `
  601577.SH 长沙银行 金融 9, 600109.SH 国金证券 金融 9, 000728.SZ 国元证券 金融 8, 600132.SH 重庆啤酒 消费 60,
  600298.SH 安琪酵母 消费 36, 002507.SZ 涪陵榨菜 消费 15, 603156.SH 养元饮品 消费 23, 600079.SH 人福医药 医药 21,
  000423.SZ 东阿阿胶 医药 55, 600521.SH 华海药业 医药 18, 002223.SZ 鱼跃医疗 医药 36, 002185.SZ 华天科技 科技 11,
  600498.SH 烽火通信 科技 21, 002156.SZ 通富微电 科技 27, 300383.SZ 光环新网 科技 13, 002008.SZ 大族激光 制造 26,
  600580.SH 卧龙电驱 制造 20, 000400.SZ 许继电气 制造 25, 600985.SH 淮北矿业 资源 14, 000878.SZ 云南铜业 资源 13`

const SmallStocks = `
  002807.SZ 江阴银行 金融 4.5, 603323.SH 苏农银行 金融 5, 603093.SH 南华期货 金融 14, 603866.SH 桃李面包 消费 7,
  002557.SZ 洽洽食品 消费 28, 603719.SH 良品铺子 消费 14, 002847.SZ 盐津铺子 消费 62, 600557.SH 康缘药业 医药 16,
  300639.SZ 凯普生物 医药 7, 002317.SZ 众生药业 医药 15, 300327.SZ 中颖电子 科技 25, 300671.SZ 富满微 科技 34,
  002402.SZ 和而泰 科技 18, 603383.SH 顶点软件 科技 40, 300607.SZ 拓斯达 制造 24, 002472.SZ 双环传动 制造 30,
  603666.SH 亿嘉和 制造 31, 600395.SH 盘江股份 资源 6, 002182.SZ 宝武镁业 资源 13, 600961.SH 株冶集团 资源 10`

/**
 * Two sectors change how prices are made: 宽基 takes only a tenth of its sector's movement, and 贵金属
 * follows the stock market at 0.2 instead of 1.
 */
const Etfs = `
  510300.SH 沪深300ETF 宽基 4.1, 510050.SH 上证50ETF 宽基 2.8, 510500.SH 中证500ETF 宽基 6.2,
  512100.SH 中证1000ETF 宽基 2.5, 159915.SZ 创业板ETF 制造 2.3, 588000.SH 科创50ETF 科技 1.1,
  510880.SH 红利ETF 资源 3.2, 512800.SH 银行ETF 金融 1.4, 512880.SH 证券ETF 金融 1.1, 159928.SZ 消费ETF 消费 0.85,
  512010.SH 医药ETF 医药 0.42, 512480.SH 半导体ETF 科技 1.05, 515030.SH 新能源车ETF 制造 1.3,
  512400.SH 有色金属ETF 资源 1.15, 518880.SH 黄金ETF 贵金属 6.8`

/**
 * The ending is needed to tell instruments apart: 000001.SH is an index here, while 000001.SZ is a
 * bank among the large stocks.
 */
const Indices = `
  000001.SH 上证指数 宽基 3300, 000300.SH 沪深300 宽基 4000, 000905.SH 中证500 宽基 6000, 000852.SH 中证1000 宽基 6400`

/**
 * The day sessions, the same for every product. The night session is put before them when the
 * futures are built.
 */
const COMMODITY_DAY = '09:00-10:15,10:30-11:30,13:30-15:00'

/** Product, exchange, name, sector, price, tick, multiplier, and the end of the night session. */
const Futures = `
  RB SHFE 螺纹钢 黑色 3400 1 10 23:00, HC SHFE 热轧卷板 黑色 3500 1 10 23:00, I DCE 铁矿石 黑色 780 0.5 100 23:00,
  CU SHFE 沪铜 有色 76000 10 5 01:00, AL SHFE 沪铝 有色 20000 5 5 01:00, AU SHFE 沪金 贵金属 700 0.02 1000 02:30,
  AG SHFE 沪银 贵金属 8000 1 15 02:30, M DCE 豆粕 农产品 3000 1 10 23:00, Y DCE 豆油 农产品 8000 2 10 23:00,
  SR CZCE 白糖 农产品 5900 1 10 23:00, TA CZCE PTA 化工 5000 2 5 23:00, MA CZCE 甲醇 化工 2450 1 10 23:00`

/**
 * Built once, when the module loads. The row "RB SHFE 螺纹钢 黑色 3400 1 10 23:00" becomes
 * "RB_DOMINANT.SHFE" with base price 3400, tick 1, multiplier 10 and hours that begin with
 * "21:00-23:00". The tests take the first entry as their sample stock.
 */
export const Instruments: readonly Instrument[] = [
  ...listed('stock', 0.01, LargeStocks, 'large'),
  ...listed('stock', 0.01, MidStocks, 'mid'),
  ...listed('stock', 0.01, SmallStocks, 'small'),
  ...listed('etf', 0.001, Etfs),
  ...listed('index', 0.01, Indices),
  ...rowsOf(Futures).map(([product, exchange, name, sector, price, tick, multiplier, nightEnd]) => ({
    symbol: `${product}_DOMINANT.${exchange}`,
    name: `${name}主力`,
    market: 'future' as const,
    exchange,
    sector,
    basePrice: Number(price),
    tick: Number(tick),
    multiplier: Number(multiplier),
    product,
    tradingHours: `21:00-${nightEnd},${COMMODITY_DAY}`,
  })),
]

/** The index behind each benchmark that a backtest can name. */
export const BenchmarkSymbols: Readonly<Record<string, string>> = {
  sse_composite: '000001.SH',
  csi300: '000300.SH',
  csi500: '000905.SH',
  csi1000: '000852.SH',
}

/**
 * The symbol must match in full, with its ending and in the same case; otherwise the result is
 * undefined.
 */
export function findInstrument(symbol: string): Instrument | undefined {
  return Instruments.find(instrument => instrument.symbol === symbol)
}

/**
 * An unknown market gives an empty list, and "index" gives the indices. The order of the tables is
 * kept, so paging by offset stays steady between requests.
 */
export function instrumentsOf(market: string): Instrument[] {
  return Instruments.filter(instrument => instrument.market === market)
}
