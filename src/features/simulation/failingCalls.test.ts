// @vitest-environment jsdom
import { accountActionCalls, accountFigureCalls } from '@test/support/sweep/calls/trading'
import { useSweep } from '@test/support/sweep/sweep'
import { describe, vi } from 'vitest'

vi.mock('@/features/research/charts/host/ChartSurface.vue', () => import('@test/support/chartSurface'))

const { gateway, sweep } = useSweep()

describe('figures', () => sweep(accountFigureCalls(gateway)))
describe('actions', () => sweep(accountActionCalls()))
