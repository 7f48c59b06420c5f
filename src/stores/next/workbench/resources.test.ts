import { ask, output, say, started, type ScriptStep } from '@gateway/conversation/script'
import { SampleResearch, SampleStrategies } from '@gateway/research/samples'
import { until, useNextRig } from '@test/support/nextStore'
import { describe, expect, it } from 'vitest'
import type { NextStore } from '..'

const { gateway, start, settle } = useNextRig()
const backtestId = SampleResearch.strategy_backtest.id
const strategyId = SampleStrategies.rotation.id

const aFile = (path: string, fields: object = {}) => ({ kind: 'file', id: path, path, ...fields })
const aBacktest = (id: string) => ({ kind: 'strategy_backtest', id, strategy_id: strategyId })
const tabIds = (next: NextStore) => next.workspaceTabs.map(tab => tab.id)
const inView = (next: NextStore) => (next.workbenchOpen ? next.currentTabId : 'closed')

/** Sends a message whose run plays `steps` and then stays alive. */
async function duringRun(...steps: ScriptStep[]) {
  const next = await start()
  gateway.conversation.holdBeforeEnd()
  gateway.conversation.scriptNextRun([started(), ...steps])
  await next.send('开始研究')
  const runId = next.currentRunId!
  const announce = (data: object, ofRun = runId) => next.captureResources({ channel: `run:${ofRun}`, data })
  return { next, announce }
}

describe("a run's outputs", () => {
  it('become tabs, and only the first takes the focus', async () => {
    const { next } = await duringRun(output(aFile('a.py', { content: 'x = 1', etag: 'e1' })), output(aFile('b.md')))
    await until(() => next.tabs.length === 2)

    expect(inView(next)).toBe('file:a.py')
    expect(next.activeTab).toMatchObject({ draft: 'x = 1', etag: 'e1', dirty: false, sourceRunId: next.currentRunId })
    expect(next.workbenchFocusVersion).toBe(1)
  })

  it.each<[string, (next: NextStore) => void, string]>([
    ['closed the workbench', next => next.setWorkbenchOpen(false), 'closed'],
    ['is in another section', next => (next.currentPage = 'market'), 'closed'],
    ['chose a tab', next => next.openTab({ id: 'file:mine', kind: 'file', title: 'mine' }), 'file:mine'],
  ])('do not push in when the user %s', async (_, act, shown) => {
    const { next, announce } = await duringRun()
    act(next)
    announce({ resource: aFile('a.py') })
    expect(tabIds(next)).toContain('file:a.py')
    expect(inView(next)).toBe(shown)
  })

  it('do not reopen a closed tab, though those of another run do', async () => {
    const { next, announce } = await duringRun()
    announce({ resource: aFile('a.py') })
    next.closeTab('file:a.py')
    announce({ resource: aFile('a.py') })
    expect(next.tabs).toEqual([])

    announce({ resource: aFile('a.py') }, 'another-run')
    expect(tabIds(next)).toEqual(['file:a.py'])
  })

  it("open no tab for another session, nor for a JSON file that isn't open", async () => {
    const { next, announce } = await duringRun()
    announce({ resources: [aFile('a.py', { source_session_id: 'other' }), aFile('meta.JSON')] })
    expect(next.tabs).toEqual([])

    await next.openReference({ kind: 'file', path: 'meta.JSON' })
    announce({ resource: aFile('meta.JSON'), content: '{}' })
    expect(next.activeTab?.draft).toBe('{}')
    expect(inView(next)).toBe('closed')
  })

  it.each([
    ['a new version without its text', { etag: 'e2' }],
    ['an older text without its version', { content: 'older' }],
    ['an older version', { content: 'older', etag: 'e0' }],
  ])('never put the text of a file under a wrong version, nor an old one over it: %s', async (_, announced) => {
    const { next, announce } = await duringRun()
    announce({ resource: aFile('a.py'), content: 'known', etag: 'e1' })
    announce({ resource: aFile('a.py'), ...announced })
    expect(next.activeTab).toMatchObject({ draft: 'known', etag: 'e1', needsValidation: true })
  })

  it("turn a draft's tab, edits included, into that of the saved factor", async () => {
    const { next, announce } = await duringRun()
    const draft = { kind: 'factor_draft', id: 'd1', title: '反转' }
    announce({ resource: draft })
    next.setTabDraft('factor:d1', 'mine')
    announce({ resource: { kind: 'factor', id: 'f1', saved_draft_ids: ['d1'], content: 'saved' } })
    announce({ resource: draft })

    expect(tabIds(next)).toEqual(['factor:f1'])
    expect(next.activeTab).toMatchObject({
      resourceId: 'f1',
      title: '反转',
      isDraft: false,
      draft: 'mine',
      dirty: true,
    })
  })
})

describe('a backtest', () => {
  it('without its strategy is looked up once', async () => {
    const { next, announce } = await duringRun()
    const resource = { kind: 'strategy_backtest', id: backtestId }
    announce({ seq: 2, resource })
    announce({ seq: 3, resource })
    await until(() => next.activeTab)

    expect(next.activeTab).toMatchObject({ id: `strategy:${strategyId}`, requestedRunId: backtestId })
    expect(gateway.log.filter(({ path }) => path.includes('strategy-backtests'))).toHaveLength(1)
  })

  it('that is looked up late does not displace a newer one', async () => {
    const { next, announce } = await duringRun()
    const older = { channel: `run:${next.currentRunId}`, data: { seq: 2 } }
    const lookup = next.resolveResearchResource({ kind: 'strategy_backtest', id: backtestId }, older, true, 99)
    announce({ seq: 3, resource: aBacktest('newer') })
    await lookup
    expect(next.activeTab?.requestedRunId).toBe('newer')
  })

  it('is brought up once, however often it reports progress', async () => {
    const { next, announce } = await duringRun()
    announce({ seq: 2, resource: aBacktest('b1') })
    next.activeTab!.requestedRunId = undefined
    announce({ seq: 3, resource: aBacktest('b1') })
    expect(next.activeTab?.requestedRunId).toBeUndefined()

    announce({ seq: 4, resource: aBacktest('b2') })
    expect(next.activeTab?.requestedRunId).toBe('b2')
  })
})

describe('an output announced while a question waits', () => {
  async function whileAsked() {
    const { next, announce } = await duringRun(ask(), say('好的'))
    await until(() => next.hasPendingUserInput)
    announce({ resource: aFile('a.py') })

    async function answer() {
      const { id, version } = next.currentUserInputs!.requests[0]
      await next.answer(id, version, { market: { selected_option_ids: ['hs300'], custom_text: null } })
    }
    return { next, answer }
  }

  it('is shown only once the answer has reached the run', async () => {
    const { next, answer } = await whileAsked()
    gateway.conversation.pause()
    await answer()
    expect([tabIds(next), next.currentTabId, inView(next)]).toEqual([['file:a.py'], null, 'closed'])

    gateway.conversation.resume()
    await until(() => !next.userInputDeliveryBlocked)
    expect(inView(next)).toBe('file:a.py')
  })

  it('stays behind when the user chose another tab meanwhile', async () => {
    const { next, answer } = await whileAsked()
    await next.openReference({ kind: 'file', path: 'mine.md' })
    await answer()
    await until(() => !next.userInputDeliveryBlocked)
    expect([next.currentTabId, inView(next)]).toEqual(['file:mine.md', 'closed'])
  })

  it('stays behind when the question is cancelled', async () => {
    const { next } = await whileAsked()
    await next.stop()
    await settle(next)
    expect(inView(next)).toBe('closed')
  })
})

describe('opening a session', () => {
  function seedWith(...resources: Record<string, unknown>[]): string {
    return gateway.conversation.seedSession({ turns: [{ text: '研究', script: [started(), output(...resources)] }] })
  }

  it.each([
    ['written', 'closed'],
    ['proposed', 'factor:f1'],
  ])('brings back its outputs; with one that is %s the workbench is %s', async (phase, shown) => {
    const saved = { kind: 'factor', id: 'f1', draft_id: 'd1', phase }
    const sessionId = seedWith(aFile('a.py'), { kind: 'factor_draft', id: 'd1' }, saved)
    const next = await start()
    await next.openSession(sessionId)
    await next.loadSessionResources(sessionId)

    expect(tabIds(next)).toEqual(['file:a.py', 'factor:f1'])
    expect(inView(next)).toBe(shown)
    expect(gateway.log.filter(({ path }) => path.endsWith('/resources'))).toHaveLength(1)
  })

  it('leaves alone the result that the user has chosen there', async () => {
    const sessionId = seedWith(aBacktest('b1'))
    const next = await start()
    await next.openSession(sessionId)
    await next.loadSessionResources(sessionId)
    const [tab] = next.tabs
    expect(tab.requestedRunId).toBe('b1')

    next.updateTab(tab.id, { requestedRunId: undefined, chosenInSessionId: sessionId })
    next.persistWorkspace()
    const restarted = await start()
    await restarted.loadSessionResources(sessionId)
    expect(restarted.tabs).toMatchObject([{ id: tab.id, chosenInSessionId: sessionId }])
    expect(restarted.tabs[0].requestedRunId).toBeUndefined()
  })

  it('and leaving it at once brings none of them along', async () => {
    const sessionId = seedWith({ kind: 'factor', id: 'f1', draft_id: 'd1' })
    const next = await start()
    await next.openSession(sessionId)
    const load = next.loadSessionResources(sessionId)
    next.newSession()
    await load
    expect([next.tabs, next.draftMappings]).toEqual([[], {}])
  })
})
