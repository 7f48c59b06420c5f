/*
 * Pins down what a workspace record keeps and what it loses when it is built from loose store
 * values and when it is read back. Most cases pass partly broken or oversized values through
 * `build` and compare the result, so field checks, count limits and byte trimming are exercised
 * together. Sizes mostly rest on one text of 300,000 bytes: three copies fit into the 1 MiB limit,
 * four do not. The last group feeds a built record to the parser, which returns it unchanged or
 * gives null.
 */
import { describe, expect, it, vi } from 'vitest'
import type { WorkspaceTab } from '../workbench/types'
import { RECORD_BYTE_LIMIT } from '../limits'
import { serializedByteLength } from './trimToFit'
import { workspaceStorageKey } from './storageKey'
import { buildWorkspaceRecord, parseWorkspaceRecord, type WorkspaceValues } from './workspaceRecord'

const BASE = 'https://gateway.example'
/**
 * The colon and slashes of the address are percent-encoded, so the user id 7 is simply what
 * follows the last colon.
 */
const KEY = 'mirt.next.workspace.v1:https%3A%2F%2Fgateway.example:7'
/** 300,000 bytes. */
const LONG_TEXT = '研'.repeat(100_000)

/**
 * The exclamation mark only quiets the type checker: a record that cannot be made to fit still
 * arrives as null, as the case with four long messages expects.
 */
const build = (values: WorkspaceValues) => buildWorkspaceRecord('7', BASE, values)!
const numbers = (count: number) => Array.from({ length: count }, (_, index) => index)

function aFileTab(name: string, fields: Partial<WorkspaceTab> = {}): WorkspaceTab {
  return { id: `file:${name}`, kind: 'file', title: name, path: name, ...fields }
}

/**
 * `references` ends up inside the config, `fields` on the message itself. The default session s1
 * has to match the key under which a case files the message, or the message is dropped.
 */
function aSubmission(fields: object = {}, references: object = {}) {
  const config = { model_id: 'm', workspace_references: [], asset_references: [], ...references }
  return { requestId: 'mobile-1', text: '你好', sessionId: 's1', config, mode: 'queue', status: 'sending', ...fields }
}

describe('the storage key', () => {
  // Trailing slashes are cut before a final /api, so three spellings share one key. A user id must
  // start with 1 to 9, which rules out 0 and 042, and the address pattern has no place for @ or ?.
  it.each([
    ['7', BASE, KEY],
    ['7', `${BASE}/`, KEY],
    ['7', `${BASE}/api/`, KEY],
    ['0', BASE, null],
    ['042', BASE, null],
    ['7', '', null],
    ['7', 'https://name@gateway.example', null],
    ['7', `${BASE}/x?y`, null],
  ])('of user "%s" at "%s" is %s', (userId, base, key) => {
    expect(workspaceStorageKey(userId, base)).toBe(key)
  })
})

describe('drafts', () => {
  it('are cut when nothing else can make room, which is told, and never through a character', () => {
    const onLoss = vi.fn()
    const storedOf = (draft: string) => buildWorkspaceRecord('7', BASE, { draft }, onLoss)!
    // At three bytes a character this is 1,020,000 bytes, just below 1,048,576, so it must come
    // back whole and without a report of loss.
    const fitting = '研'.repeat(340_000)
    expect([storedOf(fitting).drafts.new === fitting, onLoss.mock.calls.length]).toEqual([true, 0])

    const record = storedOf('📈'.repeat(300_000))
    // Each of these characters takes two UTF-16 units and four bytes. With the u flag the pattern
    // matches whole ones only, so a cut between the two halves would fail here.
    expect(record.drafts.new).toMatch(/^(?:📈)+$/u)
    // An upper bound is enough: a record still above the limit would have been null. It shows that
    // the cut gives up little more than it must.
    expect(RECORD_BYTE_LIMIT - serializedByteLength(record)).toBeLessThan(1000)
    expect(onLoss).toHaveBeenCalled()
  })

  // The long draft alone is 1,500,000 bytes. Shortening runs before whole drafts are removed, so
  // s1 and s2 survive although they are the older ones.
  it('do not give way to one that has no room, which is cut instead, on screen or not', () => {
    const [long, drafts] = ['研'.repeat(500_000), { s1: '甲', s2: '乙' }]
    for (const record of [build({ draft: long, drafts }), build({ draft: '', drafts: { ...drafts, s3: long } })]) {
      expect(record.drafts).toMatchObject(drafts)
      expect(RECORD_BYTE_LIMIT - serializedByteLength(record)).toBeLessThan(1000)
    }
  })

  it.each([null, 's1'])(
    'are not stored a second time with a long message that they begin with (open: %s)',
    sessionId => {
      // One copy is 600,000 bytes, so message and draft together exceed the limit. The draft keeps
      // only what follows the message, and `beginsDraft` marks that the text must be put back in
      // front on reading.
      const text = LONG_TEXT + LONG_TEXT
      const pendingSubmissions = { s1: aSubmission({ text }) }
      const drafts = { s2: '别处', s1: `${text}还有` }
      const record = build({ sessionId, draft: sessionId ? drafts.s1 : '', drafts, pendingSubmissions })
      expect(record.drafts).toMatchObject({ s1: '还有', s2: '别处' })
      expect(record.pendingSubmissions.s1).toMatchObject({ text, beginsDraft: true })
    },
  )

  // The 60 empty entries come after the typed ones and would fill all 50 places if they were
  // counted before being filtered out. `attached` has no text but stays because of its reference,
  // and `new` is there as the open conversation.
  it('are not pushed out by conversations that were only visited', () => {
    const visited = numbers(60).map(index => `visited-${index}`)
    const references = { workspace: [{ kind: 'file', path: 'a.py' }], assets: [] }
    const record = build({
      drafts: { typed: '未发送', attached: '', ...Object.fromEntries(visited.map(id => [id, ''])) },
      referenceDrafts: {
        attached: references,
        ...Object.fromEntries(visited.map(id => [id, { workspace: [], assets: [] }])),
      },
    })
    expect(record.drafts).toEqual({ typed: '未发送', attached: '', new: '' })
    expect(record.referenceDrafts).toEqual({ attached: references })
  })

  it("are the last 50 and the open conversation's, also when read back", () => {
    const drafts = Object.fromEntries(numbers(60).map(index => [`s${index}`, 'text']))
    const record = build({ sessionId: 's0', draft: 'on screen', drafts })
    // The open s0 is set apart first. Of the remaining s1 to s59 the last 50 are s10 to s59, and
    // s0 is appended, which makes 51 entries.
    expect(Object.keys(record.drafts)).toEqual([...numbers(50).map(index => `s${index + 10}`), 's0'])
    expect(record.drafts.s0).toBe('on screen')
    expect(parseWorkspaceRecord('7', BASE, record)).toEqual(record)
  })
})

describe('tabs', () => {
  // The two drafts lie on either side of the length limit. One character too many costs the whole
  // draft and its dirty mark, while the tab and its etag stay: a shortened document could
  // otherwise be saved over the full one.
  it('never hold a document that was cut short', () => {
    const fitting = aFileTab('fits.py', { draft: 'x'.repeat(102_400), dirty: true, etag: 'e1' })
    const tooLong = aFileTab('long.py', { draft: 'x'.repeat(102_401), dirty: true, etag: 'e2' })
    expect(build({ tabs: [fitting, tooLong] }).tabs).toEqual([fitting, aFileTab('long.py', { etag: 'e2' })])
  })

  // Checks go field by field: the numeric description and the unknown field are left out without
  // taking the valid title and parameters with them.
  it('carry the unsaved settings of a factor, as far as they are well-formed', () => {
    const tab = { id: 'factor:f1', kind: 'factor', title: '反转', resourceId: 'f1', dirty: true }
    const settingsDraft = { title: '新名称', parameters: { group_number: 10 } }
    const record = build({ tabs: [{ ...tab, settingsDraft: { ...settingsDraft, description: 5, other: 1 } }] })
    expect(record.tabs).toEqual([{ ...tab, settingsDraft }])
  })

  it('are the last 50, the current one always among them', () => {
    const record = build({ tabs: numbers(60).map(index => aFileTab(`${index}`)), currentTabId: 'file:0' })
    // Ten of 60 tabs must go. Tab 0 is current, so 1 to 10 are dropped instead, and tab 0 moves to
    // the end behind 11 to 59.
    expect(record.tabs.map(tab => tab.title)).toEqual([...numbers(49).map(index => `${index + 11}`), '0'])
    expect(record.currentTabId).toBe('file:0')
  })

  it('with unsaved edits outlast newer ones without', () => {
    const record = build({ tabs: numbers(51).map(index => aFileTab(`${index}`, { dirty: index === 0 })) })
    // One tab is too many. Tab 0 is the oldest but has edits, so tab 1, the oldest without any,
    // goes.
    expect(record.tabs.map(tab => tab.title)).toEqual(['0', ...numbers(49).map(index => `${index + 2}`)])
  })

  it('are dropped when invalid, and workbenches forget them', () => {
    const record = build({
      tabs: [
        { ...aFileTab('回测 09:30.txt'), needsValidation: true, sourceRevision: -1, sourceRunId: '__proto__' },
        aFileTab('../b.py'),
        aFileTab('c.py', { toolPreview: { path: 'c.py', status: 'completed' } }),
        { id: 'factor:x', kind: 'factor', title: 'without a resource' },
      ],
      currentTabId: 'file:c.py',
      workbenches: {
        s1: { open: false, tabIds: ['file:回测 09:30.txt', 'file:c.py'], currentTabId: 'file:c.py' },
        s2: {},
      },
    })
    // Bad optional fields are stripped and the tab stays, whereas a path that climbs out, a tool
    // preview or a missing resource id costs the whole tab.
    expect(record.tabs).toEqual([aFileTab('回测 09:30.txt')])
    // The requested current tab was dropped, so the last remaining one takes its place, in the
    // record as in the workbench below.
    expect(record.currentTabId).toBe('file:回测 09:30.txt')
    expect(record.workbenches).toEqual({
      s1: { open: false, tabIds: ['file:回测 09:30.txt'], currentTabId: 'file:回测 09:30.txt' },
    })
  })
})

it('keeps only well-formed closed tabs and receipts', () => {
  const receipt = { requestId: 'mobile-1', path: 'a.py', targetPath: 'b.py', action: 'copy', status: 'pending' }
  const record = build({
    suppressedTabs: ['r1:file:a.py', 'r1:file:a.py', 'r1:file:', 'r1:factor_analysis:x', 'r.1:file:a.py', 5],
    operationReceipts: [
      { ...receipt, extra: 1 },
      { ...receipt, action: 'format' },
      { ...receipt, path: '/etc' },
    ],
  })
  // The duplicate is merged. An empty path, an unaccepted kind, a dot in the run part and a number
  // each disqualify an entry.
  expect(record.suppressedTabs).toEqual(['r1:file:a.py'])
  expect(record.operationReceipts).toEqual([receipt])
})

it.each([
  ['still being sent', aSubmission(), 'uncertain'],
  ['refused', aSubmission({ status: 'failed' }), 'failed'],
  ['filed under another session', aSubmission({ sessionId: 's2' }), undefined],
  ['of 300,000 bytes', aSubmission({ text: LONG_TEXT }), 'uncertain'],
  ['with a skill reference', aSubmission({}, { workspace_references: [{ kind: 'skill', path: 'a' }] }), undefined],
  ['with 21 references', aSubmission({}, { asset_references: Array(21).fill({ kind: 'factor', id: 'f' }) }), undefined],
])('a message %s', (_, submission, status) => {
  // A message saved while it was being sent comes back as uncertain, since the record cannot tell
  // whether it arrived. Undefined means that the message was dropped.
  expect(build({ pendingSubmissions: { s1: submission } }).pendingSubmissions.s1?.status).toBe(status)
})

describe('above 1 MiB', () => {
  const clean = (name: string) => aFileTab(name, { draft: LONG_TEXT, dirty: false })
  const edited = (name: string) => aFileTab(name, { draft: LONG_TEXT, dirty: true })

  it.each([
    {
      loses: 'text that can be read again first',
      drafts: { s1: LONG_TEXT },
      tabs: [edited('a'), clean('b'), clean('c')],
      kept: { drafts: ['s1', 'new'], tabs: ['a', 'b', 'c'], texts: ['a'] },
    },
    {
      loses: "then the oldest other conversations' drafts",
      drafts: { s1: LONG_TEXT, s2: LONG_TEXT },
      tabs: [edited('a')],
      kept: { drafts: ['s2', 'new'], tabs: ['a'], texts: ['a'] },
    },
    {
      loses: 'then the oldest tabs but the current one',
      drafts: { s1: 'short' },
      tabs: [edited('a'), edited('b'), edited('c')],
      kept: { drafts: ['new'], tabs: ['a', 'c'], texts: ['a', 'c'] },
    },
  ])('the record loses $loses', ({ drafts, tabs, kept }) => {
    // In the first case five long texts are 1,500,000 bytes; without the drafts of b and c 900,000
    // remain, and both tabs stay open.
    const record = build({ draft: LONG_TEXT, drafts, tabs, currentTabId: 'file:a' })
    expect({
      drafts: Object.keys(record.drafts),
      tabs: record.tabs.map(tab => tab.title),
      texts: record.tabs.filter(tab => tab.draft).map(tab => tab.title),
    }).toEqual(kept)
    expect(serializedByteLength(record)).toBeLessThanOrEqual(RECORD_BYTE_LIMIT)
    // Trimming deletes from the record in place, so the record must hold copies of the tabs.
    // Otherwise saving would erase text from the tabs on screen.
    expect(tabs.every(tab => tab.draft === LONG_TEXT)).toBe(true)
  })

  it('there is no record when nothing more may go', () => {
    // Four messages make 1,200,000 bytes. Unconfirmed messages are on no list of things to give
    // up, so trimming ends without success.
    const entries = numbers(4).map(index => [`s${index}`, aSubmission({ sessionId: `s${index}`, text: LONG_TEXT })])
    expect(build({ pendingSubmissions: Object.fromEntries(entries) })).toBeNull()
  })
})

describe('a stored value', () => {
  const stored = build({ sessionId: 's1', draft: '草稿', tabs: [aFileTab('a.py')] })

  it('is read as a record or as its JSON text', () => {
    expect(parseWorkspaceRecord('7', `${BASE}/api`, stored)).toEqual(stored)
    expect(parseWorkspaceRecord('7', BASE, JSON.stringify(stored))).toEqual(stored)
  })

  // Reading is stricter than building: an unsafe session id or a 51st tab, which building would
  // drop, here rejects the whole record. The unknown padding counts towards the size as well.
  it.each([
    ['of another user', { ...stored, userId: '8' }],
    ['of another gateway', { ...stored, apiBaseUrl: 'https://other.example' }],
    ['of another version', { ...stored, version: 2 }],
    ['with an unsafe session id', { ...stored, sessionId: '../s1' }],
    ['without drafts', { ...stored, drafts: [] }],
    ['with 51 tabs', { ...stored, tabs: numbers(51).map(index => aFileTab(`${index}`)) }],
    ['above 1 MiB', { ...stored, padding: LONG_TEXT.repeat(4) }],
    ['cut off', JSON.stringify(stored).slice(0, -5)],
  ])('%s is ignored', (_, value) => {
    expect(parseWorkspaceRecord('7', BASE, value)).toBeNull()
  })
})
