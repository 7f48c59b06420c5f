import type { AssetSeed } from '../assets/assets'
import { defaultParameters } from '../assets/parameters'
import { SampleFactors, SampleStrategies } from '../samples'
import { factorSource, futuresTrendSource, rotationSource } from './sources'

/** What the scripted agent writes when it is asked for a factor or a strategy. */
export const AgentAssets = {
  factor: {
    kind: 'factor',
    title: SampleFactors.reversal.title,
    description: '过去 20 个交易日跌得越多，因子值越高',
    code: factorSource('短期涨跌往往反应过度，取区间涨幅的相反数。', 20, '-close.pct_change(window)'),
    parameters: { ...defaultParameters('factor', 'stock'), stock_pool: '沪深全A' },
  },
  stockStrategy: {
    kind: 'strategy',
    title: '龙头动量轮动',
    description: '每月持有半年来最强的八只股票',
    code: rotationSource(120, 8, 20),
  },
  futuresStrategy: {
    kind: 'strategy',
    title: '螺纹钢均线突破',
    description: '快线在慢线上方做多，下方做空',
    market: 'future',
    code: futuresTrendSource('RB', 10, 30),
  },
  etfStrategy: {
    kind: 'strategy',
    title: SampleStrategies.rotation.title,
    description: '每月持有动量最强的三只行业 ETF',
    market: 'etf',
    code: rotationSource(20, 3, 20),
  },
} satisfies Record<string, AssetSeed>
