/*
 * Holds the words by which code shared by factors and strategies tells the two apart, such as
 * record kinds, field names and route names. The types are derived from the constant object, so
 * its literals decide which record kinds exist.
 */
import type { ResearchAssetKind } from '../../src/services/api/records/research'

/** Factors and strategies are served alike, under other names. */
export const KindWords = {
  factor: {
    kind: 'factor',
    noun: '因子',
    runNoun: '因子分析',
    assets: 'factors',
    ownRuns: 'analyses',
    ownerField: 'factor_id',
    runCountField: 'analysis_count',
    run: 'factor_analysis',
    tuning: 'factor_tuning',
    version: 'factor_version',
  },
  strategy: {
    kind: 'strategy',
    noun: '策略',
    runNoun: '回测',
    assets: 'strategies',
    ownRuns: 'backtests',
    ownerField: 'strategy_id',
    runCountField: 'backtest_count',
    run: 'strategy_backtest',
    tuning: 'strategy_tuning',
    version: 'strategy_version',
  },
} as const

export type Words = (typeof KindWords)[ResearchAssetKind]

/** The kinds of record that belong to an asset. */
export type ResearchKind = Words['run' | 'tuning' | 'version']

/**
 * The Record type makes a missing kind a compile error, so a new run, tuning or version word above
 * needs its path here.
 */
export const RecordPaths: Record<ResearchKind, string> = {
  factor_analysis: 'factor-analyses',
  strategy_backtest: 'strategy-backtests',
  factor_tuning: 'factor-tunings',
  strategy_tuning: 'strategy-tunings',
  factor_version: 'factor-versions',
  strategy_version: 'strategy-versions',
}
