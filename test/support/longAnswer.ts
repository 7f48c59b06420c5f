/** A long answer with what the agent's reports hold, for counting and timing. No two sections are the same. */

const FENCE = '```'

function section(number: number): string {
  // Spreads the figures without randomness: the remainder is 0 to 976, so results run from 0.0 to
  // 97.6. Section 400 with factor 3 gives 1200 % 977 = 223, hence "22.3".
  const figure = (factor: number) => (((number * factor) % 977) / 10).toFixed(1)
  return `## 第 ${number} 节：行业轮动与估值

本月市场**先抑后扬**，沪深300上涨 ${figure(3)}%，中证1000上涨 ${figure(7)}%。资金从高股息板块流向科技成长，但切换并不彻底；按 \`momentum_20\` 排序，前三个行业的*超额收益*仍然为正，成交额则较上月回落。

- **动量仍然有效**：上月排名前三的行业平均跑赢 ${figure(11)}%
- **拥挤度在上升**：电子成交额占比达到 ${figure(13)}%
  - 历史上超过该比例之后，随后一个月多为回调
- 低估值不等于买点，盈利预期仍在下修

| 行业 | 月涨跌幅 | 市盈率 | 估值分位 |
| --- | ---: | ---: | ---: |
| 电子 | +${figure(17)}% | ${figure(19)} | 78% |
| 通信 | +${figure(23)}% | ${figure(29)} | 52% |
| 有色金属 | +${figure(31)}% | ${figure(37)} | 31% |
| 食品饮料 | -${figure(41)}% | ${figure(43)} | 9% |

${FENCE}python
def rank_${number}(close, window=20):
    """按过去 window 日收益排名；滞后一日。"""
    momentum = close.pct_change(window).shift(1)

    return momentum.rank(axis=1, ascending=False) <= 3
${FENCE}

1. 每月末调仓，等权持有
2. 单边成本按万分之 ${figure(47)} 计

> 以上为示例数据，不构成投资建议。

`
}

export function longAnswer(length: number): string {
  let text = ''
  // Whole sections are added until the text is long enough, and the cut below then makes the
  // length exact, often in the middle of a section. A length of 0 adds none.
  for (let number = 1; text.length < length; number++) text += section(number)
  return text.slice(0, length)
}

/** The pieces in which a text arrives. */
export function stepsOf(text: string, count: number): string[] {
  // Rounded up so that `count` pieces cover the whole text. Ten characters in 4 pieces give 3, 3,
  // 3 and 1; four in 3 give 2, 2 and an empty one.
  const size = Math.ceil(text.length / count)
  return Array.from({ length: count }, (_unused, index) => text.slice(index * size, (index + 1) * size))
}
