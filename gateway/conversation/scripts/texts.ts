// What the agent writes. Every figure is invented, except those of its own research runs.

const FENCE = '```'
const SAMPLE_NOTICE = '> 以上为本地示例数据，不构成投资建议。'

/**
 * The final newline matters: IndustryReport puts its closing fence directly after this text, and
 * the fence has to start a line of its own.
 */
export const MomentumCode = `import pandas as pd


def momentum_rank(close: pd.DataFrame, window: int = 20) -> pd.DataFrame:
    """按过去 window 日收益排名；滞后一日，避免用到未来数据。"""
    momentum = close.pct_change(window).shift(1)
    return momentum.rank(axis=1, ascending=False)


weights = (momentum_rank(close) <= 3).astype(float) / 3
`

/**
 * index.ts picks by (earlier turns + text length) modulo the number of entries: a first message of
 * 4 characters gives 4 % 3 = 1, the second answer. The same message sent again a turn later gets
 * the next one. The list must not become empty, or the index would be NaN.
 */
export const ShortAnswers = [
  `先说结论：**估值处在历史中位偏下，但盈利还没有确认拐点。**

- 沪深300市盈率（TTM）为 12.4 倍，位于近十年 41% 分位
- 股息率 3.1%，高出十年期国债收益率约 1.3 个百分点
- 两市日均成交额 1.08 万亿元，较上月回落 12%

更适合分批布局，而不是一次性加仓。`,
  `可以从三个角度来看：

1. **趋势**：指数仍在 60 日均线上方，20 日均线已经走平。
2. **资金**：融资余额连续三周回升，宽基ETF净申购约 214 亿元。
3. **风险**：小盘股换手率处于近一年 85% 分位，交易偏拥挤。

如果成交额跌破 8000 亿元，上面的判断需要重新评估。`,
  `两者的差别主要在波动，而不在收益：

| 指标 | 红利低波 | 沪深300 |
| --- | ---: | ---: |
| 年化收益 | 9.8% | 8.6% |
| 年化波动 | 13.2% | 18.9% |
| 最大回撤 | -14.1% | -27.5% |

红利低波在成长风格占优的阶段会明显跑输，适合作为底仓而非全部仓位。`,
]

/**
 * Serves as a whole answer, as the content of the tour's report file, and as the template for
 * reportWithResults. The last use needs a line that is exactly three hyphens, placed where the
 * results should go.
 */
export const IndustryReport = `## 行业轮动月度复盘

本月市场**先抑后扬**：沪深300上涨 2.4%，中证1000上涨 4.1%。资金从高股息板块流向科技成长，但切换并不彻底。

### 一、行业表现

| 行业 | 月涨跌幅 | 市盈率（TTM） | 估值分位 | 主力净流入（亿元） |
| --- | ---: | ---: | ---: | ---: |
| 电子 | +8.62% | 54.3 | 78% | 186.4 |
| 通信 | +6.15% | 33.8 | 52% | 72.9 |
| 有色金属 | +3.07% | 19.6 | 31% | 41.2 |
| 食品饮料 | -0.84% | 20.1 | 9% | -23.5 |
| 银行 | -1.92% | 6.1 | 58% | -64.8 |
| 煤炭 | -4.36% | 10.7 | 49% | -38.1 |

### 二、三点观察

1. **动量仍然有效。** 上月排名前三的行业，本月平均超额收益为 2.9%。
2. **拥挤度在上升。** 电子成交额占比达到 17%，接近三年高点。
   - 历史上该比例超过 18% 之后，随后一个月多为回调；
   - 通信的拥挤度尚处于中位。
3. **低估值不等于买点。** 食品饮料估值分位只有 9%，但盈利预期仍在下修。

### 三、轮动信号的计算

每月末按 \`20\` 日动量排序，等权持有前三个行业：

${FENCE}python
${MomentumCode}${FENCE}

### 四、下月配置

- **超配**：通信、有色金属
- **标配**：电子（拥挤度回落前不追高）
- **低配**：煤炭

需要留意的风险：政策节奏不及预期、海外利率反复，以及风格突然切换时动量信号的滞后。

---

${SAMPLE_NOTICE}`

/**
 * These three figures repeat the first rows of the table in IndustryReport; change them together.
 */
export const ScreenOutput = `读取 31 个行业、243 个交易日
电子      +8.62%
通信      +6.15%
有色金属  +3.07%`

/**
 * Any metric name type-checks, so a metric absent at run time shows up late: toFixed throws on it,
 * while percent prints NaN%.
 */
type Metrics = Record<string, number>

/**
 * Takes a ratio, not a percentage: 0.1234 becomes 12.34%.
 */
const percent = (ratio: number) => `${(ratio * 100).toFixed(2)}%`

/**
 * The parameters follow the order in which report in researchScenes.ts passes them: asset, run,
 * metrics. backtestAnswer has a title in front, which its caller binds first.
 */
export function factorAnswer(factorId: string, analysisId: string, metrics: Metrics): string {
  return `已保存 [20日反转因子](mirt://factor/${factorId})，并完成了一次[因子分析](mirt://factor-analysis/${analysisId})。

| 指标 | 数值 |
| --- | ---: |
| Rank IC 均值 | ${metrics.rank_ic_mean.toFixed(4)} |
| ICIR | ${metrics.IC_IR.toFixed(2)} |
| 年化收益 | ${percent(metrics.annual_return)} |

分组收益的单调性为 ${metrics.monotonicity}。反转因子的换手较高，实盘前应先计入交易成本。

${SAMPLE_NOTICE}`
}

export function backtestAnswer(title: string, strategyId: string, backtestId: string, metrics: Metrics): string {
  // Futures have no benchmark.
  const benchmark = 'benchmark_return' in metrics ? `，同期基准为 ${percent(metrics.benchmark_return)}` : ''
  // The drawdown is negated for display, so a stored 0.15 reads -15.00%.
  return `[${title}](mirt://strategy/${strategyId})的[回测](mirt://strategy-backtest/${backtestId})已经完成：

- 累计收益 **${percent(metrics.total_return)}**${benchmark}
- 夏普比率 ${metrics.sharpe.toFixed(2)}，最大回撤 ${percent(-metrics.max_drawdown)}
- 共成交 ${metrics.trade_count} 笔，已计入佣金

这类策略在趋势明确时更有效，震荡期容易反复换仓。

${SAMPLE_NOTICE}`
}

export const SkillText = `# 行业轮动

1. 用滞后一日的收盘价计算动量，避免未来数据。
2. 至少用两个窗口验证排名是否稳定。
3. 报告中写明数据区间和交易成本。
`

type Results = Record<'factorId' | 'strategyId' | 'backtestId' | 'picturePath' | 'reportPath', string>

/** Its link goes to a reserved name: a public one would become a chip, which fetches that site's icon. */
export function reportWithResults({ factorId, strategyId, backtestId, picturePath, reportPath }: Results): string {
  // The paths contain Chinese characters, so encodeURI escapes them for the Markdown links and
  // leaves the slashes alone. The text ends with its own rule to restore the one that it replaces.
  const results = `### 五、本次产出

- 因子 [20日反转因子](mirt://factor/${factorId})，策略 [行业ETF动量轮动](mirt://strategy/${strategyId}) 及其[回测](mirt://strategy-backtest/${backtestId})
- 完整报告：[月度复盘.md](${encodeURI(reportPath)})
- 资金流向数据见 [月度市场统计概览](https://data.example/monthly)

![策略净值](${encodeURI(picturePath)})

---`
  // The m flag lets ^ and $ match at line ends, and without g only the first match is replaced.
  // Table separators begin with a pipe and so do not match. With no matching line the report would
  // come back unchanged, without the links.
  return IndustryReport.replace(/^---$/m, results)
}
