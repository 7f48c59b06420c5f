/*
 * Checks which cards the landing offers, how they are grouped and picked, and where the wide
 * layout puts them. The functions are called directly with plain objects, without mounting a
 * component. The layout rows were chosen so that each mode appears: "carousel", "bands" and
 * "below".
 */
import { expect, it } from 'vitest'
import type { HomepageCard } from '@/services/api/records/settings'
import { groupHomepageCards, isLandingCard, pickGroupCard } from './cardGroups'
import { computeLandingLayout } from './landingLayout'

/**
 * The defaults pass isLandingCard, so a refusal comes from the overriding field. An explicit
 * undefined overrides too, which the row with the missing prompt needs.
 */
function aCard(fields: Partial<HomepageCard>): HomepageCard {
  return { id: 'c', type: 'factor', title: '', description: '', prompt: '', ...fields }
}

it.each<[Partial<HomepageCard>, boolean]>([
  [{ market: 'etf' }, false],
  [{ prompt: '买300ETF吗' }, false],
  [{ title: 'etfs' }, false],
  [{ description: '交易型开放式指数基金' }, false],
  [{ type: 'video' as never }, false],
  [{ prompt: undefined }, false],
  [{ title: 'LETF 与 ETFund' }, true],
])('offers a card with %j: %s', (fields, isOffered) => {
  expect(isLandingCard(aCard(fields))).toBe(isOffered)
})

// Each word becomes one card of that market. In the expected strings the part after the label
// lists the markets of the group's cards, joined by a comma.
it.each([
  ['us future stock', ['factor:stock A 股 因子 stock,us', 'factor:future 期货 因子 future']],
  ['hk future', ['factor:future 期货 因子 future,hk']],
  ['hk', ['factor:all 因子生成 hk']],
])('groups factor cards of the markets %s', (markets, expected) => {
  const groups = groupHomepageCards(markets.split(' ').map(market => aCard({ market })))
  expect(groups.map(({ key, label, cards }) => `${key} ${label} ${cards.map(card => card.market)}`)).toEqual(expected)
})

it('turns through every card of a group, starting elsewhere in another conversation', () => {
  // Without a market all three cards land in the single group "factor:all".
  const [group] = groupHomepageCards(['a', 'b', 'c'].map(id => aCard({ id })))
  const shown = (draftKey: string, offset: number) => pickGroupCard(group, draftKey, offset).id
  // Sorted because the starting card depends on the hash; only the full turn is certain.
  expect([0, 1, 2].map(offset => shown('1:draft:0', offset)).sort()).toEqual(['a', 'b', 'c'])
  expect(new Set([0, 1, 2, 3, 4, 5].map(visit => shown(`1:draft:${visit}`, 0))).size).toBeGreaterThan(1)
})

const Full = { composerHeight: 112, researchCount: 5, toolCount: 3 }

// The zero size falls back to 390 by 600, so the composer's top is (600 - 112) / 2 = 244. At 800
// by 600 that same centre is too high for the research band and heading, which need 246.432. At a
// height of 300 the composer is cut from 400 to 150.
it.each([
  [
    { width: 0, height: 0, researchCount: 0, toolCount: 0 },
    { width: 390, height: 600, mode: 'carousel', composerTop: 244, headingHeight: 48.232, headingVisible: true },
  ],
  [
    { ...Full, width: 1280, height: 900 },
    {
      mode: 'bands',
      researchWidth: 200,
      researchRowHeight: 202,
      toolsRowHeight: 256,
      composerTop: 394,
      headingTop: 303.984,
      researchTop: 97.984,
      toolsTop: 520,
      tiltScale: 1,
    },
  ],
  [
    { ...Full, width: 800, height: 600 },
    { mode: 'carousel', composerTop: 246.432, researchTop: 8, headingVisible: true },
  ],
  [
    { ...Full, width: 800, height: 300, composerHeight: 400 },
    { mode: 'below', composerHeight: 150, belowTop: 233, headingVisible: false },
  ],
])('lays out %j', (room, expected) => {
  // Rounding to three decimals keeps floating-point noise out of the comparison.
  const rounded = Object.entries(computeLandingLayout(room)).map(([name, value]) => [
    name,
    typeof value === 'number' ? Number(value.toFixed(3)) : value,
  ])
  // toMatchObject lets a row name only the values it is about.
  expect(Object.fromEntries(rounded)).toMatchObject(expected)
})
