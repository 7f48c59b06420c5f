/*
 * Seeds one finished run and reads its bill through the app's own client and summary at three
 * moments: estimated at its end, final after 5 seconds, charged after 10.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { lendCredential, useGateway } from '@test/support/gateway'
import { turnBillingSummary } from '@/features/conversation/metrics/billing/turnBilling'
import { GatewayApi } from '@/services/api/gatewayApi'

const gateway = useGateway({ sampleData: false })

afterEach(() => void vi.useRealTimers())

it('estimates the bill of a run, then fixes it, then charges it', async () => {
  // Timers stay real, because the HTTP request still depends on them.
  vi.useFakeTimers({ toFake: ['Date'] })
  lendCredential(gateway, 1001)
  const sessionId = gateway.conversation.seedSession({ turns: ['你好'] })
  const [{ runs }] = gateway.conversation.turns(sessionId)
  const endedAt = Date.parse(runs[0].finished_at!)

  const seen = []
  for (const sinceEndMs of [0, 5_000, 10_000]) {
    vi.setSystemTime(endedAt + sinceEndMs)
    const summary = turnBillingSummary(runs, (await GatewayApi.sessions.costs(sessionId)).runs)
    seen.push(`${summary?.status} ${summary?.amountCompute}`)
  }
  // The final amount is the estimate times the off-peak factor: 1.275 * 0.96 = 1.224.
  expect(seen).toEqual(['估算 · 待结算 1.275', '待结算 1.224', '已扣 1.224'])
})
