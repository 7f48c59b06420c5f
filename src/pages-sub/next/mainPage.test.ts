/*
 * Tests the helpers behind the main page without mounting it: reading the page query, building
 * share links and offering the details of an example card. The query cases run on a fake platform,
 * since decoding depends on it. The offer cases use a real store with a stubbed chat, and check
 * that the offer follows the store's state.
 */
import { usePlatform } from '@test/support/fakePlatform'
import { createPinia } from 'pinia'
import { describe, expect, it, vi } from 'vitest'
import { shallowRef } from 'vue'
import type { HomepageCard } from '@/services/api/records/settings'
import { useNextStore, type NextStore } from '@/stores/next'
import { pageQueryFrom } from './pageQuery'
import { resolveShareTarget, shareMessageFor } from './share'
import { usePromptDetails } from './usePromptDetails'

// The id tells the platforms apart: on weixin a%3Ab is decoded here, elsewhere it stays as it
// came. The lone percent sign cannot be decoded and is kept as it is, and the array is dropped
// because it is not a text.
it.each([
  ['weixin', 'a:b'],
  ['web', 'a%3Ab'],
] as const)('keeps the texts of the query, each decoded once, on %s', (kind, id) => {
  usePlatform(kind)
  expect(pageQueryFrom({ session_id: 'a%3Ab', symbol: '100%', market: ['etf'] })).toEqual({
    session_id: id,
    symbol: '100%',
  })
})

describe('sharing', () => {
  // The name constructor exists on every plain object by inheritance, so it checks that only the
  // table's own types count. A known type with a space in its id fails at the later step, with the
  // other code.
  it.each([
    [null, 'UNSUPPORTED_TARGET'],
    [{ type: 'constructor', id: 'a' }, 'UNSUPPORTED_TARGET'],
    [{ type: 'factor', id: 'a b' }, 'INVALID_TARGET'],
  ])('refuses the target %j', (target, code) => {
    expect(resolveShareTarget(target)).toMatchObject({ ok: false, error: { code } })
  })

  // Outside the libraries the session is shared whatever the tab, with its colon encoded. In a
  // library the tab must be of the same kind; a factor on the strategies page, or no tab, falls
  // back to the plain app link.
  it.each([
    ['market', 'factor', 'Mirt 对话工作台', 'section=chat&session_id=s%3A1'],
    ['factors', 'factor', '查看 Mirt 因子', 'section=factors&factor_id=a1'],
    ['strategies', 'strategy', '查看 Mirt 策略', 'section=strategies&strategy_id=a1'],
    ['strategies', 'factor', 'Mirt AI 研究工作台', 'section=chat'],
    ['strategies', null, 'Mirt AI 研究工作台', 'section=chat'],
  ] as const)('on %s with a %s tab offers "%s"', (currentPage, kind, title, query) => {
    const session = { id: 's:1' } as NextStore['session']
    const activeTab = kind && { id: 'tab', kind, title: '', resourceId: 'a1' }
    expect(shareMessageFor({ currentPage, session, activeTab })).toEqual({
      title,
      path: `/pages-sub/next/index?${query}`,
    })
  })
})

describe('the details of an example', () => {
  const card: HomepageCard = { id: 'c', type: 'factor', title: '动量', description: '', prompt: '检验动量' }
  const request = { card, draftKey: '1001:draft:0' }

  function onLanding() {
    const next = useNextStore(createPinia())
    // With a fresh store's session generation of 0, this user id makes the draft key 1001:draft:0,
    // the one in request.
    next.userId = '1001'
    const adopt = vi.fn(async () => true)
    const chat = shallowRef({ canAdoptPromptDetails: () => true, adoptPromptDetails: adopt })
    return { next, adopt, ...usePromptDetails(next, chat) }
  }

  it('are offered for the draft on screen only, and adopted once', async () => {
    const { offer, makeOffer, adoptOffer, adopt } = onLanding()
    makeOffer({ card, draftKey: '1001:draft:7' })
    expect(offer.value).toBeNull()

    makeOffer(request)
    // The first call clears the offer before it waits for the chat, so the second finds none and
    // the chat is asked once.
    await Promise.all([adoptOffer(), adoptOffer()])
    expect([offer.value, adopt.mock.calls]).toEqual([null, [[request]]])
  })

  it.each<[string, (next: NextStore) => unknown]>([
    ['typing', next => (next.draft = '一')],
    ['a reference', next => next.assetReferences.push({ kind: 'factor', id: 'f1' })],
    ['another section', next => (next.currentPage = 'market')],
    ['another conversation', next => (next.sessionGeneration += 1)],
    ['a sign-out', next => (next.generation += 1)],
  ])('close at once on %s', (_, change) => {
    const { next, offer, makeOffer } = onLanding()
    makeOffer(request)
    expect(offer.value).toBe(request)
    change(next)
    // Read without waiting for a tick, so this passes only if the offer is dropped synchronously
    // with the change.
    expect(offer.value).toBeNull()
  })
})
