/*
 * Checks two rules with tables: how a channel target is labelled and whether it can be chosen, and
 * which deliveries can be retried. Each row names only the fields that matter to it, and the test
 * adds a provider.
 */
import { expect, it } from 'vitest'
import { channelTargetLabel, isChannelTargetReady } from './channels'
import { canRetryDelivery } from './occurrences/occurrenceRules'

it.each([
  [undefined, '状态未知', false],
  [{ bound: true, requires_pairing: true, push_state: 'ready' }, '需要完成身份配对', false],
  [{ push_state: 'ready' }, '未绑定', false],
  [{ bound: true, push_state: 'blocked' }, '暂不可投递', true],
  [{ bound: true, push_state: 'unsupported' }, '暂不支持主动投递', false],
  [{ bound: true, push_state: 'throttled', reason: '发送过于频繁' }, '发送过于频繁', true],
])('the channel %j reads "%s" and can be chosen: %s', (fields, label, isReady) => {
  // The undefined row stays undefined, which covers a provider that has no target.
  const target = fields && { provider: 'feishu', ...fields }
  expect([channelTargetLabel(target), isChannelTargetReady(target)]).toEqual([label, isReady])
})

// In these rows a failed delivery needs both a completed execution and a run_id, while an unknown
// one needs neither.
it.each([
  [{ status: 'unknown' }, true],
  [{ status: 'delivered' }, false],
  [{ status: 'failed', execution_status: 'completed', run_id: 'r' }, true],
  [{ status: 'failed', execution_status: 'completed' }, false],
  [{ status: 'failed', execution_status: 'running', run_id: 'r' }, false],
])('the delivery %j can be retried: %s', (fields, canRetry) => {
  expect(canRetryDelivery({ provider: 'feishu', ...fields })).toBe(canRetry)
})
