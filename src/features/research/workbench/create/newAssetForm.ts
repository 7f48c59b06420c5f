import type { Capabilities, ResearchAssetKind } from '@/services/api/records/research'
import { ResearchKinds } from '../../kinds'
import { ResearchMarkets } from '../core/markets'

export interface NewAssetForm {
  market: string
  codeType: 'python' | 'formula'
  title: string
  description: string
}

export const MAX_STRATEGY_TITLE = 120
export const MAX_DESCRIPTION = 2000
const MAX_FACTOR_TITLE = 200

/** In code points, as the gateway counts. */
export const characterCount = (text: string) => Array.from(text).length

function isUnprintable(character: string): boolean {
  const code = character.codePointAt(0)!
  return code < 0x20 || (code >= 0x7f && code <= 0x9f) || (code >= 0xd800 && code <= 0xdfff)
}

/** A factor's title becomes the name of its source file. */
function isFactorFileName(title: string): boolean {
  return (
    characterCount(title) <= MAX_FACTOR_TITLE &&
    title === title.trim() &&
    !Array.from(title).some(isUnprintable) &&
    !/[/\\]|^\.\.?$|\.(?:py|formula)$/i.test(title)
  )
}

export function titleProblem(kind: ResearchAssetKind, title: string): string {
  if (title.trim() === '') return `请输入${ResearchKinds[kind].noun}名称`
  if (kind === 'strategy') {
    return characterCount(title.trim()) > MAX_STRATEGY_TITLE ? `策略名称不能超过 ${MAX_STRATEGY_TITLE} 个字符` : ''
  }
  if (isFactorFileName(title)) return ''
  return `因子名称无效：需为 1–${MAX_FACTOR_TITLE} 个字符，且不能包含首尾空白、控制字符或路径分隔符。请使用不带源码后缀的因子名称。`
}

export function descriptionProblem(kind: ResearchAssetKind, description: string): string {
  return characterCount(description) > MAX_DESCRIPTION
    ? `${ResearchKinds[kind].noun}描述不能超过 ${MAX_DESCRIPTION} 个字符`
    : ''
}

export function formToSend(kind: ResearchAssetKind, form: NewAssetForm): NewAssetForm {
  if (kind === 'factor') return { ...form }
  return { market: form.market, codeType: 'python', title: form.title.trim(), description: form.description.trim() }
}

export function readMarketOffer(reply: Capabilities): { markets: string[]; defaultMarket: string } {
  const markets = ResearchMarkets.map(({ id }) => id).filter(id => reply.markets.includes(id))
  if (markets.length === 0) throw new Error('当前环境没有可用的国内研究市场')
  return { markets, defaultMarket: markets.find(market => market === reply.default_market) ?? markets[0] }
}
