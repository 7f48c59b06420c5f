import { computed } from 'vue'
import type { ResearchRun } from '@/services/api/records/research'
import { objectOrEmpty } from '@/utils/values'
import type { ChartOption } from '../../../charts/chartOption'
import { factorChartSet } from '../../../results/factor/factorChartSet'
import {
  DailyBenchmarkNote,
  factorDataRows,
  groupReturnRows,
  latestFactorValueRows,
} from '../../../results/factor/factorTables'
import { researchMetricCards } from '../../../results/metricCards'
import { factorSummaryMetrics } from '../../../results/runMetrics'
import { useRunFields, useRunFigures } from '../stableFields'

export interface FactorChart {
  /** The title. */
  key: string
  option: ChartOption
  /** The shape of its placeholder. */
  kind?: string
}

const StockMarkets = ['stock', 'hk', 'us']
const GroupColumnHelp = { excessAnnualized: DailyBenchmarkNote }

/** The cards, tables and charts of an analysis. Each is derived again only when its own part of the run changes. */
export function useFactorResults(run: () => ResearchRun, assetMarket: () => string | undefined) {
  const figures = useRunFigures(run)
  const chartFields = useRunFields(run, ['status', 'return_chart', 'ic_charts'])
  const indicatorFields = useRunFields(run, ['factor_data', 'metrics'])
  const market = computed(() => run().market || assetMarket() || '')
  const groups = computed(() => run().group_return_summary)
  const latest = computed(() => run().last_date_top_factor)

  return {
    cards: computed(() => researchMetricCards('factor', { ...figures.value, market: market.value })),
    summaryMetrics: computed(() => factorSummaryMetrics(figures.value)),
    charts: computed(() => factorChartSet(chartFields.value, { defer: true })),
    surfacePayload: computed(() => objectOrEmpty(run().return_chart).return_chart ?? run().return_chart),
    latestRows: computed(() => latestFactorValueRows(latest.value, market.value)),
    groupRows: computed(() => groupReturnRows(groups.value, market.value)),
    groupHelp: computed(() => (StockMarkets.includes(market.value) ? GroupColumnHelp : undefined)),
    indicatorRows: computed(() => factorDataRows(indicatorFields.value)),
  }
}
