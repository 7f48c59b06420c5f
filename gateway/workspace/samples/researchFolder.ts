// A folder with one of everything that the file panel can meet. Every figure is invented.
import type { Copies } from '../copies'
import type { FileTree } from '../fileTree'
import { samplePptx, sampleXlsx } from './officeFiles'

const FOLDER = '研究'
const LOG_COUNT = 250
/**
 * The const assertion keeps each entry a tuple; otherwise price would have the type string |
 * number and the arithmetic in trades would not compile.
 */
const FUNDS = [
  ['510300', '沪深300ETF', 3.92],
  ['510500', '中证500ETF', 5.87],
  ['512480', '半导体ETF', 1.04],
  ['518880', '黄金ETF', 6.45],
] as const

const SCRIPT = `import pandas as pd

WINDOW = 20  # 回看的交易日数


def strongest(prices: pd.DataFrame, count: int = 2) -> list[str]:
    """区间涨幅最高的几个行业。"""
    closes = prices.pivot(index="date", columns="industry", values="close")
    gains = closes.iloc[-1] / closes.iloc[-WINDOW] - 1
    return gains.nlargest(count).index.tolist()


print(strongest(pd.read_csv("data/industry_daily.csv")))
`

function trades() {
  return Array.from({ length: 130 }, (_, index) => {
    const [code, name, price] = FUNDS[index % FUNDS.length]
    // Two trades share a week. Days past the end of the month roll over, so at index 8 day 36 of
    // January is 5 February, again a Monday.
    const monday = new Date(Date.UTC(2024, 0, 8 + Math.floor(index / 2) * 7)).toISOString().slice(0, 10)
    // Back to a number after rounding, so that the workbook holds a numeric cell and not text.
    const paid = Number((price * (1 + 0.06 * Math.sin(index / 9))).toFixed(3))
    // Eight buys are followed by four sells. Index 9 is a sell of 1000 + 2 * 500 = 2000.
    return [monday, code, name, index % 12 < 8 ? '买入' : '卖出', paid, 1000 + (index % 7) * 500]
  })
}

/**
 * The target weights run 0.4, 0.3, 0.2, 0.1 and add up to 1 for four funds; a fifth would get 0.
 */
const Files = {
  'rotation.py': SCRIPT,
  'params.json': '{\n  "window": 20,\n  "holdings": 2,\n  "rebalance_days": 5\n}\n',
  '备忘.txt': '周五收盘后更新数据。\r\n检查换手率是否超过 30%。\r\n',
  '组合明细.xlsx': sampleXlsx({
    成交: [['日期', '代码', '名称', '方向', '价格', '数量'], ...trades()],
    权重: [['代码', '名称', '目标权重'], ...FUNDS.map(([code, name], index) => [code, name, (4 - index) / 10])],
  }),
  '路演.pptx': samplePptx([
    ['行业轮动策略', '每周调仓，持有最强的两个行业', '本地示例数据，不构成投资建议'],
    ['历史表现', '年化收益 14.2%', '最大回撤 18.6%'],
    ['主要风险', '震荡市中换手率偏高', '行业拥挤时回撤加大'],
  ]),
}

export function addResearchFolder(files: FileTree, copies: Copies): void {
  const at = (path: string) => `${FOLDER}/${path}`
  for (const [name, content] of Object.entries(Files)) files.write(at(name), content)
  for (let day = 1; day <= LOG_COUNT; day++) {
    // Padding makes the order by name match the order by day.
    files.write(at(`日志/day-${String(day).padStart(3, '0')}.log`), `15:05:00 INFO 第 ${day} 个交易日的数据已更新\n`)
  }
  files.makeDirectory(at('草稿'))
  files.write(at('latest'), '')
  // The file must have been written before it can be marked.
  files.existing(at('latest')).marks = { type: 'unsupported' }

  // One copy can be resumed; the source of the other has gone meanwhile.
  copies.start(files, { requestId: 'mobile-file-1-sample', source: at('日志'), target: at('日志 副本') }, true)
  files.makeDirectory(at('旧版'))
  copies.start(files, { requestId: 'mobile-file-2-sample', source: at('旧版'), target: at('旧版 副本') }, true)
  files.remove(at('旧版'))
  // The order start, remove, resume is what leaves this copy without its source.
  copies.resume(files, 'mobile-file-2-sample')
}
