// @vitest-environment jsdom
import { SampleFactors, SampleStrategies } from '@gateway/research/samples'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { GatewayApi } from '@/services/api/gatewayApi'
import { until } from '@test/support/nextStore'
import { useResearchRig } from '@test/support/researchScreen'

const { gateway, open } = useResearchRig()
const { id } = SampleFactors.momentum
const TAB = `factor:${id}`
const SAVE = 'PUT factors/:id/source'
const MINE = 'def mine(): pass'
const THEIRS = 'def theirs(): pass'

afterEach(() => void vi.restoreAllMocks())

const stored = (assetId = id) => gateway.research.asset(assetId)
const bodies = (match: string) => gateway.requests(match).map(call => call.body as Record<string, unknown>)

async function openFactor() {
  const view = await open({ kind: 'factor', activeId: id })
  /** Saves as the agent does, and tells the tab of it. */
  function agentSaves(changes: { code?: string; title?: string }) {
    gateway.research.edit(id, changes)
    const { source_revision: sourceRevision, config_revision: configRevision, title } = stored()
    view.next.openTab({ id: TAB, kind: 'factor', title, sourceRevision, configRevision }, false)
  }
  return { ...view, agentSaves }
}

describe('saving', () => {
  it('saves by itself after a pause, and what was typed during the save after it', async () => {
    const { editing, saving, doc } = await openFactor()
    expect(saving.saveStatus).toBe('已保存')
    const first = gateway.faults.hold(SAVE)
    editing.edit({ source: 'def a(): pass' })
    await first.arrived
    editing.edit({ source: MINE, title: ' 新名称 ' })
    first.release()
    await until(() => !saving.isSaving)
    expect(doc.tab).toMatchObject({ dirty: true, draft: MINE })

    await until(() => saving.saveStatus === '已保存')
    expect(stored()).toMatchObject({ code: MINE, title: '新名称' })
    expect(doc.tab).toMatchObject({ dirty: false, title: '新名称', sourceRevision: stored().source_revision })
    expect(bodies('PATCH factors/:id')[0]).not.toHaveProperty('request_id')
  })

  it('repeats a save whose reply was lost under its request id', async () => {
    const { editing, saving } = await openFactor()
    const { source_revision } = stored()
    gateway.faults.loseReply(SAVE)
    editing.edit({ source: MINE })
    expect(await saving.autosave()).toBe(false)
    expect(saving.saveStatus).toBe('保存失败，重试')

    expect(await saving.autosave()).toBe(true)
    expect(new Set(bodies(SAVE).map(body => body.request_id)).size).toBe(1)
    expect(stored().source_revision).toBe(source_revision + 1)
  })

  it.each([
    ['the source is edited further', SAVE, { source: 'def a(): pass' }, { source: MINE }],
    ['the settings are sent again', 'PATCH factors/:id', { title: '甲' }, {}],
    ['the settings are edited further', 'PATCH factors/:id', { title: '甲' }, { title: '乙' }],
    ['the edit is taken back', 'PATCH factors/:id', { title: '甲' }, { title: SampleFactors.momentum.title }],
  ])('sees no conflict with its own unanswered save when %s', async (_, call, first, second) => {
    const { editing, saving } = await openFactor()
    gateway.faults.loseReply(call)
    editing.edit(first)
    await saving.autosave()
    editing.edit(second)
    const { source, title } = editing.contents
    await saving.autosave()

    await until(() => saving.saveStatus === '已保存')
    expect(stored()).toMatchObject({ code: source, title })
  })

  it('tells of a taken name, which is no conflict', async () => {
    const { editing, saving, conflicts } = await openFactor()
    editing.edit({ title: SampleFactors.formula.title })
    await saving.autosave()
    expect([saving.saveError, conflicts.hasConflict]).toEqual(['该因子名称已存在', false])
  })

  it('takes the parameters that the first source brings', async () => {
    const { editing, saving } = await openFactor()
    const parameters = { window: 20 }
    gateway.faults.answer(SAVE, 200, { source_revision: 9, parameters_draft: parameters })
    editing.edit({ source: MINE })
    await saving.autosave()
    expect([editing.contents.parameters, editing.isDirty]).toEqual([parameters, false])
    expect(bodies('PATCH factors/:id')).toEqual([])
  })

  it('keeps the binding of a strategy until a version of another factor, or none, is chosen', async () => {
    const strategyId = SampleStrategies.bound.id
    const { editing, bindings, saving } = await open({ kind: 'strategy', activeId: strategyId })
    const { factor_binding } = stored(strategyId)
    await bindings.loadFactorVersions()
    bindings.chooseFactor(SampleFactors.reversal.id)
    const [version] = bindings.versionChoices
    editing.edit({ description: '换因子' })
    await saving.autosave()
    expect(stored(strategyId)).toMatchObject({ description: '换因子', factor_binding })

    bindings.chooseVersion(version.id)
    // The list that names the factor may be gone by the time of the save.
    bindings.setSearch('无')
    await saving.autosave()
    expect(stored(strategyId).factor_binding).toEqual({
      factor_id: SampleFactors.reversal.id,
      factor_version_id: version.id,
    })

    bindings.chooseFactor('')
    await saving.autosave()
    expect(stored(strategyId).factor_binding).toBeNull()
  })
})

describe('with another editor', () => {
  it("shows the agent's change in a clean document, and saves on top of it", async () => {
    const { editing, saving, agentSaves } = await openFactor()
    agentSaves({ code: THEIRS, title: '新因子' })
    await until(() => editing.contents.source === THEIRS)
    expect([editing.contents.title, editing.isDirty]).toEqual(['新因子', false])

    editing.edit({ source: `${THEIRS}\n` })
    expect(await saving.autosave()).toBe(true)
  })

  it("never saves old text over the agent's, however soon the user types", async () => {
    const { editing, saving, conflicts, doc, agentSaves } = await openFactor()
    const { source_revision } = stored()
    agentSaves({ code: THEIRS })
    editing.edit({ source: MINE })
    expect(doc.tab?.sourceRevision).toBe(source_revision)
    await saving.autosave()
    expect([conflicts.hasConflict, stored().code, editing.contents.source]).toEqual([true, THEIRS, MINE])
  })

  it("shows the agent's settings once the source that was typed meanwhile is saved", async () => {
    const { editing, agentSaves } = await openFactor()
    const { saveSource } = GatewayApi.factors
    vi.spyOn(GatewayApi.factors, 'saveSource').mockImplementation(async (...args) => {
      const { source_revision, validation } = await saveSource(...args)
      return { source_revision, validation }
    })
    editing.edit({ source: MINE })
    agentSaves({ title: '新因子' })
    editing.edit({ source: `${MINE}\n` })
    await until(() => editing.contents.title === '新因子')
    expect([stored().code, editing.isDirty]).toEqual([`${MINE}\n`, false])
  })

  it("learns of another's source from the reply to its own settings", async () => {
    const { editing, saving } = await openFactor()
    gateway.research.edit(id, { code: THEIRS })
    editing.edit({ description: '说明' })
    await saving.autosave()
    await until(() => editing.contents.source === THEIRS)
  })

  it.each([
    ['keeps only the fields that the user changed', true, MINE],
    ["takes the server's version whole", false, THEIRS],
  ])('%s after a conflict', async (_, keepsMine, code) => {
    const { editing, saving, navigation } = await openFactor()
    gateway.research.edit(id, { code: THEIRS, description: '他们的说明' })
    editing.edit({ source: MINE })
    await saving.autosave()
    expect(saving.saveStatus).toBe('存在并发修改')

    await (keepsMine ? saving.keepLocalDraft() : navigation.useServerVersion())
    expect(stored()).toMatchObject({ code, description: '他们的说明' })
    expect(editing.contents).toMatchObject({ source: code, description: '他们的说明' })
    expect(saving.saveStatus).toBe('已保存')
  })

  it('bases a draft that outlived a restart on the revision it was stored with', async () => {
    const sourceRevision = stored().source_revision
    gateway.research.edit(id, { code: THEIRS })
    const { editing, saving, conflicts, actions } = await open({ kind: 'factor', activeId: id }, next =>
      next.openTab({ id: TAB, kind: 'factor', title: '', resourceId: id, draft: MINE, dirty: true, sourceRevision }),
    )
    expect([editing.contents.source, actions.noticeText]).toEqual([MINE, expect.stringContaining('服务端源码已变化')])
    await saving.autosave()
    expect([conflicts.hasConflict, stored().code]).toEqual([true, THEIRS])
  })
})

it('keeps a draft of what was edited only', async () => {
  const { editing, doc } = await openFactor()
  editing.edit({ description: '未保存' })
  expect(doc.tab).toMatchObject({ dirty: true, draft: undefined, settingsDraft: { description: '未保存' } })
  editing.edit({ description: stored().description, source: MINE })
  expect(doc.tab).toMatchObject({ dirty: true, draft: MINE, settingsDraft: undefined })
})

it('brings changed settings back after a restart, and saves them', async () => {
  const { config_revision: configRevision } = stored()
  const { editing, conflicts } = await open({ kind: 'factor', activeId: id }, next => {
    const settingsDraft = { description: '未保存' }
    next.openTab({ id: TAB, kind: 'factor', title: '', resourceId: id, dirty: true, settingsDraft, configRevision })
  })
  expect(editing.contents).toMatchObject({ description: '未保存', title: stored().title, source: stored().code })
  await until(() => stored().description === '未保存')
  expect(conflicts.hasConflict).toBe(false)
})

describe('leaving a document', () => {
  it.each([
    ['another document', { activeId: SampleFactors.formula.id }],
    ['the chat', { active: false }],
  ])('for %s saves what was changed just before', async (_, change) => {
    const { editing, props, next } = await openFactor()
    editing.edit({ source: MINE, description: '未保存' })
    Object.assign(props, change)
    await until(() => stored().code === MINE && stored().description === '未保存')
    await until(() => !next.tabs.find(tab => tab.id === TAB)?.dirty)
  })

  it('keeps its edits through a switch during their save', async () => {
    const { editing, saving, conflicts, doc, props, idle } = await openFactor()
    const save = gateway.faults.hold(SAVE)
    editing.edit({ source: 'def a(): pass' })
    void saving.autosave()
    await save.arrived
    editing.edit({ source: MINE, description: '未保存' })
    props.activeId = SampleFactors.formula.id
    await nextTick()
    save.release()
    await until(() => doc.assetId === SampleFactors.formula.id)
    await idle()
    expect(editing.isDirty).toBe(false)

    props.activeId = id
    await until(() => stored().description === '未保存')
    expect([stored().code, conflicts.hasConflict]).toEqual([MINE, false])
  })

  it("takes its own save, stored only after the user's return, for nobody else's", async () => {
    const { editing, conflicts, doc, props, idle } = await openFactor()
    const save = gateway.faults.holdBeforeActing(SAVE)
    editing.edit({ source: MINE })
    props.activeId = SampleFactors.formula.id
    await until(() => doc.assetId === SampleFactors.formula.id)
    props.activeId = id
    await until(() => doc.assetId === id)
    await idle()

    save.release()
    await until(() => stored().code === MINE)
    editing.edit({ source: `${MINE}\n` })
    await until(() => stored().code === `${MINE}\n` || conflicts.hasConflict)
    expect(conflicts.hasConflict).toBe(false)
  })

  it('waits for the save before it goes back, and stays when that fails', async () => {
    const { editing, saving, navigation, opening } = await openFactor()
    gateway.faults.refuseConnection(SAVE)
    editing.edit({ source: MINE })
    await navigation.backToLibrary()
    expect(opening.screen).toBe('document')

    void saving.autosave()
    await navigation.backToLibrary()
    expect([opening.screen, stored().code]).toEqual(['library', MINE])
  })

  it('discards the edits with the tab, and opens again with it', async () => {
    const { editing, opening, next, idle } = await openFactor()
    editing.edit({ source: MINE })
    next.closeTab(TAB)
    await nextTick()
    expect(opening.screen).toBe('library')

    next.openTab({ id: TAB, kind: 'factor', title: '', resourceId: id })
    await idle()
    expect([opening.screen, editing.isDirty]).toEqual(['document', false])
  })
})
