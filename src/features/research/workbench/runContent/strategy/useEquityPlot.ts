/*
 * Derives the chart option of a strategy's equity curve from a run that may be replaced many times
 * while it is live. The run is first flattened into the fields that the curve depends on, and a
 * new plot is built only when one of them, the chart, the width or the theme changes. The last
 * plot is kept as the base for the next merge, and is dropped when the run key changes.
 */
import { computed } from 'vue'
import { useColorTheme } from '@/components/colors/useColorTheme'
import type { EquityChart, ResearchRun } from '@/services/api/records/research'
import { objectOrEmpty } from '@/utils/values'
import { chartHasData } from '../../../charts/chartHasData'
import type { ChartOption } from '../../../charts/chartOption'
import { strategyEquityOption } from '../../../charts/equity/equityOption'
import { mergeStrategyChart } from '../../../charts/equity/mergeStrategyChart'
import { runKey } from '../../../results/runIdentity'
import { isActiveRunStatus } from '../../../results/runStatus'
import { haveSameFields, stableComputed } from '../stableFields'

interface PlotSources {
  run(): ResearchRun
  chart(): EquityChart | null | undefined
  width(): number
  active(): boolean
}

/**
 * `input` is kept to be compared by identity, and `merged` to be handed to the next merge.
 */
interface Plot {
  input: ReturnType<typeof curveFields>
  merged: EquityChart | null
  /** Null when there is nothing to draw. */
  option: ChartOption | null
}

/** Flat, so that the records around the points may be replaced without the curve being built again. */
function curveFields(run: ResearchRun) {
  const backtest = objectOrEmpty(run.parameters?.backtest)
  const { curve, trade_days, source_count, sampled } = objectOrEmpty(run.performance_preview)
  // The status is reduced to two values, so a change between two active ones does not count; a
  // failed run is also passed on as 'succeeded'.
  return {
    key: runKey(run),
    id: run.id,
    status: isActiveRunStatus(run.status) ? 'running' : 'succeeded',
    market: run.market,
    init_balance: backtest.init_balance ?? run.params?.init_balance,
    standard_symbol: backtest.standard_symbol,
    equity: run.equity,
    liveWindow: objectOrEmpty(run.live_windows).equity,
    curve,
    trade_days,
    source_count,
    sampled,
  }
}

/**
 * Restores the nesting that the chart functions read, with just the fields that `curveFields`
 * picked.
 */
function runOfFields(fields: Plot['input']) {
  const { id, status, market, equity, curve, trade_days, source_count, sampled, init_balance, standard_symbol } = fields
  return {
    id,
    status,
    market,
    equity,
    performance_preview: { curve, trade_days, source_count, sampled },
    live_windows: { equity: fields.liveWindow },
    parameters: { backtest: { init_balance, standard_symbol } },
  }
}

/** The option of the equity chart. Each merge builds on the one before it, as long as the attempt is the same. */
export function useEquityPlot({ run, chart, width, active }: PlotSources) {
  const theme = useColorTheme()
  // The getter makes a new object each time; `haveSameFields` gives back the old one while its
  // fields are identical, which the identity check below depends on.
  const input = stableComputed(
    () => ({ ...curveFields(run()), chart: chart(), width: width(), theme: theme.value }),
    haveSameFields,
  )

  const plot = computed<Plot | null>(previous => {
    const current = input.value
    const cached = previous?.input.key === current.key ? previous : null
    // While inactive, the last plot of the same run is returned unchanged, or null if there is
    // none, and no merge takes place.
    if (!active() || cached?.input === current) return cached

    const record = runOfFields(current)
    const merged = mergeStrategyChart(record, current.chart, cached?.merged)
    const option = strategyEquityOption(merged ?? {}, record, current.width, current.theme)
    // The merged chart is stored even when there is nothing to draw yet, so the next merge can
    // still build on it.
    return { input: current, merged, option: chartHasData(option) ? option : null }
  })

  return computed(() => plot.value?.option ?? null)
}
