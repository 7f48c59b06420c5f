/*
 * Checks the texts and time rules of the sandbox panel against one fixed instant. Statuses are
 * built through `readSandboxStatus`, so the malformed values in the tables also exercise how the
 * reader and the texts work together.
 */
import { expect, it } from 'vitest'
import { readSandboxStatus } from '@/services/api/operations/sandboxReplies'
import { areMetricsStale } from './sandboxStatus'
import { billingLines, idleCountdownText, resourceRows, sandboxSummary } from './sandboxTexts'

/**
 * Built from local parts, because the expected clock times such as 14:07 are local as well.
 */
const NOW = new Date(2026, 2, 9, 14, 5).getTime()
const after = (seconds: number) => new Date(NOW + seconds * 1000).toISOString()
const aStatus = (fields: object) => readSandboxStatus({ state: 'running', ...fields })

// 125 seconds split into 2 minutes 5 seconds, and a zero remainder is left out. A deadline one
// second ago falls at 14:04:59, hence 14:04. An unreadable deadline or a state other than idle
// gives no text.
it.each([
  ['idle', after(125), '空闲关闭倒计时 2 分钟 5 秒 · 14:07'],
  ['idle', after(120), '空闲关闭倒计时 2 分钟 · 14:07'],
  ['idle', after(58.2), '空闲关闭倒计时 59 秒 · 14:05'],
  ['idle', after(-1), '空闲沙箱即将关闭 · 14:04'],
  ['idle', 'soon', ''],
  ['running', after(125), ''],
])('counts down when %s until %s', (state, idle_deadline_at, text) => {
  expect(idleCountdownText(aStatus({ state, idle_deadline_at }), NOW)).toBe(text)
})

// Units change at 1024, and PiB is the largest, so 1024 ** 6 bytes stay 1024 PiB. While the size
// is being calculated, the known 5 bytes are not shown.
it.each([
  [{ used_bytes: 0 }, '0 B'],
  [{ used_bytes: 1023 }, '1023 B'],
  [{ used_bytes: 1536, state: 'stale' }, '1.5 KiB（已过期）'],
  [{ used_bytes: 1024 ** 6 }, '1024 PiB'],
  [{ used_bytes: 5, state: 'calculating' }, '计算中…'],
  [{ used_bytes: -1 }, '—'],
  ['broken', '—'],
])('shows the storage %j', (storage, value) => {
  expect(resourceRows(aStatus({ storage }), NOW)).toContainEqual({ label: '存储', value })
})

// Exactly 15 seconds is still fresh, and the `stale` flag wins over a sample taken just now.
it.each([
  [{ sampled_at: after(-15) }, false],
  [{ sampled_at: after(-16) }, true],
  [{ sampled_at: after(0), stale: true }, true],
  [{}, false],
])('judges the metrics %j', (metrics, isStale) => {
  expect(areMetricsStale(aStatus({ metrics }), NOW)).toBe(isStale)
})

// The active-minute policy takes precedence over the prewarming text. A `prewarm_until` equal to
// now no longer counts as prewarming. For an idle sandbox `started_at` decides: null means no
// charge yet, a past time means idle minutes are charged.
it.each([
  [
    { minute_billing_policy: 'active_minute_v1' },
    { prewarm_until: after(9) },
    /^仅在正式任务.*按 0\.10 算力\/分钟计费，不足/,
  ],
  [{}, { prewarm_until: after(9) }, /^预热和空闲期间不计费/],
  [{ started_at: null }, { state: 'idle' }, /^预热和空闲期间不计费/],
  [{ mode: 'off' }, { prewarm_until: after(0) }, /不会收取沙箱费用。$/],
  [{ mode: 'shadow' }, {}, /按 0\.10 算力\/分钟记录，不会实际扣费。不足/],
  [{ started_at: after(-60) }, { state: 'idle' }, /^沙箱在线期间（含空闲）按 0\.10 算力\/分钟计费。不足/],
])('words the billing rule %j with %j', (billing, fields, rule) => {
  const status = aStatus({ ...fields, billing: { rate_per_minute: '0.10', ...billing } })
  expect(billingLines(status, NOW)[0]).toMatch(rule)
})

it('sums the status up for the clipboard', () => {
  const status = aStatus({
    state: 'constructor',
    configuration: { cpu_cores: 2, memory_bytes: 1024 ** 3 },
    metrics: { cpu_percent: 12.34, memory_used_bytes: 2048 },
  })
  expect(sandboxSummary(status, NOW).split('\n')).toEqual([
    '沙箱状态未知',
    '配置：2 核 / 1 GiB',
    'CPU：12.3%',
    '内存：2 KiB / —',
    '工作区存储：—',
    '空闲回收：— 秒',
    '当前计费规则暂不可用。',
  ])
})
