import { usePollingWhile } from '@/components/timing/usePolling'
import type { useAccountDetail } from '../accounts/useAccountDetail'
import type { useAccountList } from '../accounts/useAccountList'
import type { useTradingTabs } from '../trading/useTradingTabs'
import type { AccountFigures } from './useAccountFigures'

const TICK_PAUSE_MS = 5000

interface Polled {
  list: ReturnType<typeof useAccountList>
  detail: ReturnType<typeof useAccountDetail>
  figures: AccountFigures
  tabs: ReturnType<typeof useTradingTabs>
}

/** One loop keeps the whole screen fresh. Each thing is read every so many ticks; figures only while they move. */
export function useSimulationPoll(isOn: () => boolean, { list, detail, figures, tabs }: Polled) {
  let tick = 0
  const every = (ticks: number, read: () => Promise<void>) => (tick % ticks === 0 ? read() : undefined)

  function readFigures() {
    return [
      every(1, figures.funds.load),
      every(1, figures.positions.load),
      every(3, figures.orderTotal.load),
      every(3, figures.tradeTotal.load),
      every(12, figures.minuteCurve.load),
      every(60, figures.performance.load),
    ]
  }

  async function pollSimulationTick(isWanted: () => boolean) {
    tick++
    await Promise.all([
      every(6, list.refresh),
      detail.account && every(3, detail.refresh),
      ...(detail.isRunning ? readFigures() : []),
    ])
    if (isWanted() && detail.isRunning) await every(tabs.tab === 'logs' ? 2 : 3, () => tabs.loadTradingTab('poll'))
  }

  return usePollingWhile(isOn, pollSimulationTick, { pauseMs: TICK_PAUSE_MS, startsWithPause: true })
}
