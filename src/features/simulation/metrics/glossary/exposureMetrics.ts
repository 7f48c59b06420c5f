/** What an account has at stake now. */
import { scaleOf, type MetricGlossaryEntry } from './entry'

/**
 * Rates are fractions here: the mark 0.7 stands for 70%, and the margin scale runs to 120%. With
 * "low", a value up to the first mark is good, up to the last one a warning, and beyond it bad, so
 * a leverage of 4 is a warning. A scale with a single mark has no warning step: a cash ratio of
 * 0.3 is good and 0.31 is bad. "num" keeps the ends of the `hhi` scale from being labelled as
 * percentages, which a domain up to 1 would otherwise get. `satisfies` checks the entries yet
 * keeps their exact keys, from which MetricId is derived.
 */
export const ExposureMetrics = {
  todayReturn: {
    chapter: 'expo',
    formula: '（动态权益 − 上日结算权益）÷ 上日结算权益',
    what: '账户权益比上一个交易日结算时涨跌了百分之几。<b>它的基数是上日结算权益，而不是本金</b>，因此不能与累计收益率直接相加。',
    ref: '—',
  },
  marginRatio: {
    chapter: 'expo',
    formula: '占用保证金 ÷ 账户权益',
    what: '账户权益中有多大比例被持仓占用为保证金，亏损会使它上升。<b>达到 100% 就没有可用资金了，实盘中会被要求追加保证金或被强行平仓</b>。请结合杠杆倍数，为不利行情留出余地。',
    ref: '<70%',
    scale: scaleOf([0, 1.2], 'low', [
      [0.7, '70%'],
      [1, '强平线'],
    ]),
  },
  leverage: {
    chapter: 'expo',
    formula: '持仓总市值 ÷ 账户权益（多空绝对值之和）',
    what: '持仓合约的总价值是账户权益的几倍。<b>杠杆同样放大盈利和亏损</b>：5 倍杠杆下，持仓价格全部反向变动 2%，权益就损失约 10%。多头和空头在这里不相抵，方向请看净敞口率。',
    ref: 'CTA 3~5 倍',
    scale: scaleOf(
      [0, 12],
      'low',
      [
        [3, '3x'],
        [5, '5x'],
      ],
      'num',
    ),
  },
  netExposure: {
    chapter: 'expo',
    formula: '(多头市值 − 空头市值) ÷ 权益',
    what: '<b>多空相抵之后，账户偏向哪一边</b>：正数偏多，怕跌；负数偏空，怕涨。接近 0 不代表没有风险，不同品种的多头和空头可能同时亏损，请结合杠杆倍数看。',
    ref: '—',
    scale: scaleOf([-1, 1], 'mid', [[0, '中性']]),
  },
  hhi: {
    chapter: 'expo',
    formula: 'Σ(各品种收益占比²)',
    what: '衡量持仓是否集中。<b>这里的占比实际按持仓市值计算，而不是按收益</b>：把每个持仓占总市值的比例平方后相加，只有一个持仓时为 1，四个等额持仓为 0.25。数值低也要留意各品种是否同涨同跌。',
    ref: '<0.3',
    scale: scaleOf([0, 1], 'low', [[0.3, '0.3']], 'num'),
  },
  positionRatio: {
    chapter: 'expo',
    formula: '持仓市值 ÷ 总资产',
    what: '<b>总资产中有多大比例买成了股票</b>。仓位越高，账户随行情涨跌越明显。高低本身没有好坏；若长期偏离策略的设定，请结合现金比例和废单率查找原因。',
    ref: '与策略设定一致',
    scale: scaleOf([0, 1], 'mid', [
      [0.3, '30%'],
      [0.8, '80%'],
    ]),
  },
  cashRatio: {
    chapter: 'expo',
    formula: '可用资金 ÷ 总资产',
    what: '<b>总资产中还有多大比例可以随时用来买入</b>，不含被挂单冻结的资金。现金多能缓冲下跌，也会摊薄上涨的收益；若不是策略有意空仓，请结合委托成交率检查买单是否成交。',
    ref: '<30%',
    scale: scaleOf([0, 1], 'low', [[0.3, '30%']]),
  },
  sellableValue: {
    chapter: 'expo',
    formula: '可卖股数 × 最新价',
    what: '<b>今天可以卖出的股票按最新价值多少钱</b>。A 股实行 T+1，当天买入的股票要到下一个交易日才能卖，所以它可能小于持仓市值。遇到停牌或跌停，可卖也未必卖得出去。',
    ref: '—',
  },
} satisfies Record<string, MetricGlossaryEntry>
