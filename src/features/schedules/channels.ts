/** The IM channels that can receive a task's results, and how ready each is. */
import type { ChannelTarget } from '@/services/api/records/schedules'
import { ownValue } from '@/utils/values'

export const ChannelProviderNames: Record<string, string> = { feishu: '飞书', dingtalk: '钉钉', weixin: '微信' }

const PushStateLabels: Record<string, string> = {
  ready: '可投递',
  can_attempt: '可投递',
  unavailable: '暂不可投递',
  blocked: '暂不可投递',
  unknown: '状态未知',
  needs_context: '需要重新建立私聊上下文',
  unsupported: '暂不支持主动投递',
  unbound: '尚未绑定',
  needs_pairing: '需要完成身份配对',
}

/** A channel that is only down for now may still be chosen. */
const HopelessStates = ['unbound', 'needs_pairing', 'unsupported']

export function providerName(provider: string): string {
  // A provider without an entry is shown under its raw name.
  return ownValue(ChannelProviderNames, provider) ?? provider
}

export function targetOf(targets: readonly ChannelTarget[], provider: string): ChannelTarget | undefined {
  return targets.find(target => target.provider === provider)
}

/**
 * Pairing is tested before binding, and both before push_state, so a target that needs pairing
 * says so even when its state is "ready".
 */
export function channelTargetLabel(target?: ChannelTarget): string {
  if (!target) return PushStateLabels.unknown
  if (target.requires_pairing) return PushStateLabels.needs_pairing
  if (target.bound !== true) return '未绑定'
  const state = target.push_state ?? ''
  // An unlisted state falls back to the reason, then to the state itself: "throttled" with the
  // reason "发送过于频繁" shows that reason.
  return ownValue(PushStateLabels, state) ?? (target.reason || state || PushStateLabels.unknown)
}

/**
 * Tells whether the channel may be chosen, not whether it can deliver now: "blocked" passes, and
 * so does a bound target without any push_state.
 */
export function isChannelTargetReady(target?: ChannelTarget): boolean {
  return target?.bound === true && !target.requires_pairing && !HopelessStates.includes(target.push_state ?? '')
}
