/**
 * Makes Python source of a wanted length by repeating a sample of ten lines, the last one empty.
 * The end may cut a function short.
 */
const FACTOR = `import numpy as np

# 20 日动量，剔除停牌与涨跌停
def calculate(df, window=20):
    close = df.close.replace(0, np.nan)
    momentum = close.pct_change(window) - 0.5 * close.pct_change(5).rolling(window, min_periods=10).mean().fillna(0)
    if momentum.empty:
        print('没有数据\\n')
    return momentum.rank(pct=True)
`.split('\n')

/** Python source of so many lines, no two of its functions alike. */
export function sampleCode(lineCount: number): string {
  const lineAt = (index: number) => {
    const round = Math.floor(index / FACTOR.length)
    return FACTOR[index % FACTOR.length].replace(/calculate|momentum/g, name => (round ? `${name}_${round}` : name))
  }
  return Array.from({ length: lineCount }, (_, index) => lineAt(index)).join('\n')
}
