// @vitest-environment jsdom
import { SampleStrategies } from '@gateway/research/samples'
import { controlsOf, isDisabled } from '@test/support/controls'
import { until, useNextRig } from '@test/support/nextStore'
import { mount } from '@vue/test-utils'
import { getActivePinia } from 'pinia'
import { afterEach, expect, it, vi } from 'vitest'
import NextResearch from '../NextResearch.vue'

vi.mock('../../charts/host/ChartSurface.vue', () => import('@test/support/chartSurface'))
afterEach(() => void vi.useRealTimers())

const { gateway, start } = useNextRig({ sampleData: true })

it('starts one run for a double click, and another for a later press', async () => {
  const { id } = SampleStrategies.movingAverage
  vi.useFakeTimers({ toFake: ['Date'] })
  gateway.research.pause()
  await start()
  const props = { kind: 'strategy', initialId: id } as const
  const view = mount(NextResearch, { props, global: { plugins: [getActivePinia()!] } })
  await until(() => view.text().includes('运行回测'))
  const { control, press } = controlsOf(view)
  const isFree = () => !isDisabled(control('运行回测'))
  const runsBefore = gateway.research.historyOf(id, 'run').length

  for (const pauseMs of [1000, 200, 1000]) {
    await until(isFree)
    vi.setSystemTime(Date.now() + pauseMs)
    await press('运行回测')
  }
  await until(isFree)
  expect(gateway.research.historyOf(id, 'run')).toHaveLength(runsBefore + 2)
  view.unmount()
})
