// @vitest-environment jsdom
import { documentCalls, libraryCalls } from '@test/support/sweep/calls/research'
import { publishingCalls, runCalls, tuningCalls } from '@test/support/sweep/calls/researchRuns'
import { useSweep } from '@test/support/sweep/sweep'
import { beforeEach, describe, vi } from 'vitest'

// Replaces the chart component with a test double. Vitest hoists these mocks above the imports, so
// they are in place before the swept views load.
vi.mock('@/features/research/charts/host/ChartSurface.vue', () => import('@test/support/chartSurface'))
vi.mock('@/platform/files/saveFile')
// The sweep presses again faster than any user who has read what went wrong.
vi.mock('@/components/gestures/doublePress', () => ({ createDoublePressFilter: () => () => false }))
// Resolves at once with a fixed path, so the share poster needs no real drawing.
vi.mock('@/platform/pictures/paintPicture', () => ({ paintPicture: async () => 'poster.png' }))

const { gateway, sweep } = useSweep()
// Registered outside the groups, so it runs before each test in all of them.
beforeEach(() => gateway.research.pause())

describe('library', () => sweep(libraryCalls()))
// The describe callbacks run while tests are collected, so this list of calls is built before any
// beforeEach has run.
describe('documents', () => sweep(documentCalls(gateway)))
describe('runs', () => sweep(runCalls(gateway)))
describe('versions, exports and shares of a run', () => sweep(publishingCalls(gateway)))
describe('tuning', () => sweep(tuningCalls(gateway)))
