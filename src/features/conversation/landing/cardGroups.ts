/*
 * Sorts homepage cards into the groups of the landing and picks the one card that a group shows.
 * groupHomepageCards first drops unsuitable cards, then walks the types in label order and splits
 * factor and strategy cards by market. The groups it returns hold at least one card, which
 * pickGroupCard needs for its remainder. No state is kept between calls, so the same group, draft
 * key and offset give the same card.
 */
import type { HomepageCard } from '@/services/api/records/settings'
import { ownValue } from '@/utils/values'

type CardType = HomepageCard['type']

/** Cards of one kind, of which one shows at a time. */
export interface LandingCardGroup {
  key: string
  type: CardType
  label: string
  cards: HomepageCard[]
}

/** In the order in which they are shown. */
const CardTypeLabels: Record<CardType, string> = {
  data_query: '数据查询',
  factor: '因子生成',
  strategy: '策略生成',
  websearch: 'Web 搜索',
  fetch: '网页读取',
  schedule: '定时任务',
}
/**
 * Object.keys keeps the order of the literal, so moving a label moves its groups, and
 * isLandingCard accepts just these types.
 */
const LandingCardTypes = Object.keys(CardTypeLabels) as CardType[]
const LandingMarketLabels = { stock: 'A 股', future: '期货', hk: '港股', us: '美股' }
/** The types that are grouped and labelled by market. */
const MarketTypeNames: Partial<Record<CardType, string>> = { factor: '因子', strategy: '策略' }

/**
 * Letters on either side rule a match out, so "300ETF" matches but "LETF" and "ETFund" do not.
 */
const EtfWording = /交易型开放式(?:指数)?基金|(?:^|[^a-z])etfs?(?![a-z])/i

export function isLandingCard({ type, market, title, description, prompt }: HomepageCard): boolean {
  const isPlainText = (text: unknown) => typeof text === 'string' && !EtfWording.test(text)
  return LandingCardTypes.includes(type) && market !== 'etf' && [title, description, prompt].every(isPlainText)
}

export function cardGroupLabel(type: CardType, market = ''): string {
  const marketLabel = ownValue(LandingMarketLabels, market)
  return marketLabel && MarketTypeNames[type] ? `${marketLabel} ${MarketTypeNames[type]}` : CardTypeLabels[type]
}

export function isResearchCardGroup({ type }: LandingCardGroup): boolean {
  return type === 'data_query' || type === 'factor' || type === 'strategy'
}

function groupsOfType(type: CardType, cards: HomepageCard[]): LandingCardGroup[] {
  const group = (market: string, held: HomepageCard[]) => ({
    key: `${type}:${market}`,
    type,
    label: cardGroupLabel(type, market),
    cards: held,
  })
  // Only stock and future get groups of their own, and only when they hold cards.
  const groups = (MarketTypeNames[type] ? ['stock', 'future'] : [])
    .map(market => ({ market, held: cards.filter(card => card.market === market) }))
    .filter(({ held }) => held.length > 0)
  if (groups.length === 0) return cards.length > 0 ? [group('all', cards)] : []

  const others = cards.filter(({ market }) => market !== 'stock' && market !== 'future')
  // Cards of other markets join the first group instead of getting lost: us, future and stock
  // cards become stock with [stock, us] and future with [future].
  return groups.map(({ market, held }, index) => group(market, index === 0 ? [...held, ...others] : held))
}

export function groupHomepageCards(cards: readonly HomepageCard[]): LandingCardGroup[] {
  const kept = cards.filter(isLandingCard)
  return LandingCardTypes.flatMap(type =>
    groupsOfType(
      type,
      kept.filter(card => card.type === type),
    ),
  )
}

function fnv1a(text: string): number {
  let hash = 2166136261
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash ^ text.charCodeAt(index), 16777619)
  // Math.imul yields a signed number; the shift makes it non-negative, as the card index must not
  // fall below zero.
  return hash >>> 0
}

/** Each new conversation starts on another card, and the cards stay put while it lasts. */
export function pickGroupCard({ key, cards }: LandingCardGroup, draftKey: string, offset: number): HomepageCard {
  // With three cards and a hash that leaves remainder 2, offsets 0, 1 and 2 show the cards at 2, 0
  // and 1.
  return cards[(fnv1a(`${draftKey}:${key}`) + offset) % cards.length]
}
