// @vitest-environment jsdom
import { at } from '@test/support/market'
import { marketCalls } from '@test/support/sweep/calls/market'
import { useSweep } from '@test/support/sweep/sweep'
import { beforeEach, vi } from 'vitest'

vi.mock('@/features/research/charts/host/ChartSurface.vue', () => import('@test/support/chartSurface'))

const { gateway, sweep } = useSweep()

beforeEach(() => {
  // After the close and without a broker, so that no tick stands in for what a call failed to bring.
  gateway.market.setClock(at('15:30:00'))
  gateway.market.broker.withholdConnected()
})

sweep(marketCalls())
