// @vitest-environment jsdom
import { accountActionCalls, accountFigureCalls } from '@test/support/sweep/calls/trading'
import { useSweep } from '@test/support/sweep/sweep'
import { describe, vi } from 'vitest'

vi.mock('@/features/research/charts/host/ChartSurface.vue', () => import('@test/support/chartSurface'))
// The sweep presses again faster than any user who has read what went wrong.
vi.mock('@/components/gestures/doublePress', () => ({ createDoublePressFilter: () => () => false }))

const { gateway, sweep } = useSweep()

describe('figures', () => sweep(accountFigureCalls(gateway)))
describe('actions', () => sweep(accountActionCalls()))
