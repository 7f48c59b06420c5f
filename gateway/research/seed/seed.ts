/** The research of the first sample user. Storing it computes nothing. */
import { addAsset, freeze, type AssetSeed } from '../assets/assets'
import { addPastRun } from '../runs/runs'
import { SampleFactors, SampleResearch, SampleStrategies } from '../samples'
import type { Asset, ResearchState } from '../state'
import { addPastTuning } from '../tunings/tunings'
import { addVersion } from '../versions'
import { AgentAssets } from './agentAssets'
import { crossoverSource, factorSource, futuresTrendSource, rotationSource } from './sources'

const SAMPLE_OWNER = 1001
const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE

const PlainFactors: [name: string, remark: string, expression: string][] = [
  ['动量', '区间涨幅越大，因子值越高', 'close.pct_change(window)'],
  ['波动率', '日收益率的标准差', 'close.pct_change().rolling(window).std()'],
  [
    '放量',
    '近期成交量相对此前的倍数',
    'data["volume"].rolling(window).mean() / data["volume"].rolling(window * 3).mean()',
  ],
  ['乖离率', '收盘价偏离均线的幅度', 'close / close.rolling(window).mean() - 1'],
]

function add(state: ResearchState, ageDays: number, seed: AssetSeed): Asset {
  const updatedAt = Date.now() - ageDays * DAY - (state.assets.size + 1) * 37 * MINUTE
  return addAsset(state, SAMPLE_OWNER, { ...seed, updatedAt })
}

/** A run of the asset as it stands, or with an earlier source. */
function addRun(state: ResearchState, asset: Asset, fields = {}, { daysEarlier = 0, code = asset.code } = {}) {
  return addPastRun(state, { ...freeze(asset), code }, asset.updatedAt - daysEarlier * DAY + MINUTE, fields)
}

function addVersions(state: ResearchState, asset: Asset, sources: Record<string, string>) {
  return Object.entries(sources).map(([name, code], index, all) => {
    const daysEarlier = (all.length - 1 - index) * 6
    const run = addRun(state, asset, {}, { daysEarlier, code })
    return addVersion(state, asset, run, { name }, asset.updatedAt - daysEarlier * DAY + 5 * MINUTE)
  })
}

/** The records that have fixed ids. */
export function seedNamedSamples(state: ResearchState): void {
  const reversal = add(state, 3, { ...AgentAssets.factor, ...SampleFactors.reversal })
  const analysis = addRun(state, reversal, { id: SampleResearch.factor_analysis.id })
  const names = { id: SampleResearch.factor_version.id, name: '行业中性', description: '全 A 股票池，5 日调仓' }
  addVersion(state, reversal, analysis, names, reversal.updatedAt + 5 * MINUTE)

  const lowVolatility = add(state, 4, {
    ...SampleFactors.lowVolatility,
    kind: 'factor',
    description: '日收益率的波动越小，因子值越高',
    code: factorSource('低波动的股票长期有更好的风险收益比。', 20, '-close.pct_change().rolling(window).std()'),
  })
  addRun(state, lowVolatility)
  const { id, title } = SampleResearch.factor_tuning
  addPastTuning(state, freeze(lowVolatility), lowVolatility.updatedAt + 9 * MINUTE, { id, title })

  const rotation = add(state, 3, { ...AgentAssets.etfStrategy, ...SampleStrategies.rotation })
  addRun(state, rotation, { id: SampleResearch.strategy_backtest.id })

  const movingAverage = add(state, 4, {
    ...SampleStrategies.movingAverage,
    kind: 'strategy',
    description: '在沪深300成分股中跟随 10 日与 60 日均线',
    code: crossoverSource(10, 60, 5),
  })
  addRun(state, movingAverage)
  addPastTuning(state, freeze(movingAverage), movingAverage.updatedAt + 9 * MINUTE, {
    id: SampleResearch.strategy_tuning.id,
  })
}

/** Returns the version that a strategy binds. */
function seedFactors(state: ResearchState) {
  const code = factorSource('最近一周的涨幅。', 5, 'close.pct_change(window)')
  const momentum = add(state, 1, {
    ...SampleFactors.momentum,
    kind: 'factor',
    description: '最近五个交易日的涨幅',
    code,
  })
  const broken = code.replace('    return', '    raise ZeroDivisionError("division by zero")\n    return')
  addRun(state, momentum, {}, { daysEarlier: 8, code: broken })
  addRun(state, momentum, { snapshot_name: '季度快照' }, { daysEarlier: 5, code: code.replace(': 5', ': 10') })
  const [version] = addVersions(state, momentum, { 初版: code })

  const formula = { kind: 'factor', codeType: 'formula' } as const
  addRun(
    state,
    add(state, 5, {
      ...formula,
      ...SampleFactors.formula,
      description: '五日涨幅的截面排名',
      code: 'rank(close/delay(close,5))',
    }),
  )
  addRun(
    state,
    add(state, 6, {
      ...formula,
      ...SampleFactors.futures,
      market: 'future',
      description: '商品期货的截面动量',
      code: 'rank(close/delay(close,60))',
    }),
  )
  add(state, 7, {
    ...SampleFactors.etf,
    kind: 'factor',
    market: 'etf',
    description: '行业 ETF 的季度涨幅',
    code: factorSource('行业的强弱会延续数月。', 60, 'close.pct_change(window)'),
  })
  add(state, 8, {
    ...SampleFactors.machineLearning,
    kind: 'factor',
    isMachineLearning: true,
    description: '梯度提升树的预测值',
    code: factorSource('模型已暂停更新。', 20, 'load_model("gbdt").predict(data, window)'),
  })

  const plain = [10, 20, 40, 60, 120, 250].flatMap(window => PlainFactors.map(factor => ({ window, factor })))
  for (const [index, { window, factor }] of plain.slice(0, 23).entries()) {
    const [name, description, expression] = factor
    add(state, 10 + index * 3, {
      kind: 'factor',
      title: `${window}日${name}`,
      description,
      code: factorSource(`${description}。`, window, expression),
    })
  }
  return version
}

/** Enough for two pages of factors, and strategies of every market and in every state. */
export function seedLibrary(state: ResearchState): void {
  const binding = { factor_id: SampleFactors.momentum.id, factor_version_id: seedFactors(state).id }
  const bound = add(state, 1, {
    ...SampleStrategies.bound,
    kind: 'strategy',
    description: '均线择时，按五日动量选股\n每周调仓，持有五只\n跌破长期均线时空仓\n手续费按万分之三计',
    code: crossoverSource(5, 20, 5),
    binding,
  })
  addVersions(state, bound, { 初版: bound.code })
  addPastTuning(state, freeze(bound), bound.updatedAt + 9 * MINUTE)

  const futures = add(state, 5, {
    ...SampleStrategies.futures,
    kind: 'strategy',
    market: 'future',
    description: '主力合约的双均线多空',
    code: futuresTrendSource('RB', 10, 40),
  })
  addVersions(state, futures, { 初版: futuresTrendSource('RB', 5, 20), 放慢均线: futures.code })

  const busy = add(state, 6, {
    ...SampleStrategies.busy,
    kind: 'strategy',
    description: '每三天换入最强的八只股票',
    code: rotationSource(10, 8, 3),
  })
  addVersions(state, busy, { 初版: busy.code })

  const code = crossoverSource(20, 120, 4).replace(
    '    close =',
    '    raise ZeroDivisionError("division by zero")\n    close =',
  )
  addRun(
    state,
    add(state, 7, { ...SampleStrategies.failed, kind: 'strategy', description: '20 日与 120 日均线，仍在调试', code }),
  )
  add(state, 9, { ...SampleStrategies.blank, kind: 'strategy', market: 'etf' })
}
