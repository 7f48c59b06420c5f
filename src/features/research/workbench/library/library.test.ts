// @vitest-environment jsdom
import { SampleFactors } from '@gateway/research/samples'
import { useResearchRig } from '@test/support/researchScreen'
import { expect, it } from 'vitest'

const { gateway, open } = useResearchRig()
/**
 * The query of each list request so far, the one made on opening included.
 */
const queries = () => gateway.requests('GET factors').map(call => call.query)

it('reloads as many pages as were shown, and keeps them when the paging stalls', async () => {
  const { library } = await open({ kind: 'factor' })
  await library.loadMore()
  await library.refresh()
  expect([library.items.length, library.hasMore, library.counts?.all]).toEqual([30, false, 30])
  // The 30 factors take two pages. Counts are asked for with the first page of a load and not with
  // the next, so the refresh repeats the pattern of the first two requests.
  expect(queries().map(query => query.include_counts)).toEqual([undefined, 'false', undefined, 'false'])

  // Both pages of the reload get this reply. The first 'same' is a new cursor, the second has been
  // used already, which ends the load with an error before the shown items are replaced.
  gateway.faults.answer('GET factors', 200, { factors: [], next_cursor: 'same' }, { times: 2 })
  await library.refresh()
  expect([library.errorText, library.items.length]).toEqual(['资源列表分页未前进，请刷新后重试', 30])
})

it('counts by search text, not by market, and waits for an input method', async () => {
  const { library, idle } = await open({ kind: 'factor' })
  library.setMarket('etf')
  await idle()
  // A market change keeps the counts, so the count of the chosen market can be compared with its
  // list.
  expect([library.counts?.all, library.items.length]).toEqual([30, library.counts?.etf])

  library.setComposing(true)
  library.setSearch('dong')
  // Does nothing while composing, so 'dong' is missing from the requests below.
  library.confirmSearch()
  expect(library.counts).toBeNull()
  library.setSearch('动量')
  library.setComposing(false)
  await idle()
  expect(queries().slice(1)).toEqual([
    { limit: '24', market: 'etf', include_counts: 'false' },
    { limit: '24', market: 'etf', q: '动量' },
  ])
})

// The second list request is the reload after the delete; it must not clear the message.
it('keeps the message of a failed delete through the reload', async () => {
  const { library, actions } = await open({ kind: 'factor' })
  gateway.faults.answer('DELETE factors/:id', 500, { message: '删除失败' })
  await library.deleteAsset(library.items[0])
  expect([actions.errorText, queries().length]).toEqual(['删除失败', 2])
})

it('deletes what the user was asked about, also when the conversation changes under the question', async () => {
  const { library, next } = await open({ kind: 'factor' })
  const deleting = library.deleteAsset(library.items[0])
  // Changes the conversation while the delete is still waiting for its answer. The delete depends
  // on the user alone and goes ahead.
  next.newSession()
  await deleting
  expect(gateway.requests('DELETE factors/:id')).toHaveLength(1)
})

it('creates one asset, however often its replies are lost', async () => {
  const { creation, doc, actions } = await open({ kind: 'factor' })
  const form = { market: 'stock', codeType: 'python', title: '新因子', description: '' } as const
  gateway.faults.loseReply('POST factors')
  gateway.faults.loseReply('GET factors/:id/source')
  creation.newAsset()
  // The first attempt loses the reply to the create, the second repeats it and loses the source,
  // and the third only reads the source again. That makes two POST requests for three attempts.
  for (let attempt = 0; attempt < 3; attempt++) await creation.createFromDialog(form)

  expect(gateway.requests('POST factors')).toHaveLength(2)
  expect([creation.isOpen, doc.tab?.title]).toEqual([false, '新因子'])
  expect(actions.noticeText).toBe('空因子已创建，请编写并验证源码')
})

it('creates an asset also when the last conversation appears in the chat meanwhile', async () => {
  const { creation, doc, next } = await open({ kind: 'factor' })
  creation.newAsset()
  const creating = creation.createFromDialog({ market: 'stock', codeType: 'python', title: '新因子', description: '' })
  // The conversation is opened between the start of the creation and its end, which must neither
  // fail nor leave the dialog open.
  await next.openSession(gateway.conversation.seedSession())
  await creating
  expect([creation.errorText, creation.isOpen, doc.tab?.title]).toEqual(['', false, '新因子'])
})

it('shows the library with the reason when an asset cannot be read', async () => {
  gateway.faults.answer('GET factors/:id/source', 404, { error: { code: 'factor_not_found' } })
  const { library, actions } = await open({ kind: 'factor', activeId: SampleFactors.momentum.id })
  // 24 items are the first page; loading it leaves the message of the failed opening in place.
  expect([library.items.length, actions.errorText]).toEqual([24, '因子不存在或无权访问'])
})
