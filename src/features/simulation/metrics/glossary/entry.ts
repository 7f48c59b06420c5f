export const MetricChapterNames = {
  perf: '核心绩效',
  risk: '风险调整收益',
  dd: '回撤',
  trade: '交易质量',
  expo: '敞口与资金',
  exec: '执行质量',
}

/** In the metric's own measure: fractions for rates and returns, days, yuan or multiples for the others. */
export interface MetricScale {
  domain: [low: number, high: number]
  /** How the ends are labelled: as plain numbers, or in thousands. Otherwise the domain decides. */
  unit?: 'num' | 'k'
  /** In ascending order. */
  marks: { at: number; label: string }[]
  /** With "mid" neither side is better, and there is no grade. */
  better: 'high' | 'low' | 'mid'
}

export interface MetricGlossaryEntry {
  chapter: keyof typeof MetricChapterNames
  formula: string
  /** The explanation. It may hold <b>, <br/> and &lt;. */
  what: string
  ref: string
  scale?: MetricScale
}

export function scaleOf(
  domain: MetricScale['domain'],
  better: MetricScale['better'],
  marks: [at: number, label: string][] = [],
  unit?: MetricScale['unit'],
): MetricScale {
  return { domain, better, unit, marks: marks.map(([at, label]) => ({ at, label })).sort((a, b) => a.at - b.at) }
}
