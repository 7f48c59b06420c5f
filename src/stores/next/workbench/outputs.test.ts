import { describe, expect, it } from 'vitest'
import { announcementsOf, readOutput } from './outputs'

const DIRECTORY = 'artifacts/2024-02-29/动量'

function aTask(fields: object) {
  return { task_protocol_version: 2, artifact_reuse_version: 1, ...fields }
}

const aFileIn = (directory: string, path = `${directory}/a.py`) => ({ files: [{ task_dir: directory, path }] })
const announced = (data: Record<string, unknown>) => announcementsOf(data, 'r1', 's1')

describe('a task', () => {
  it.each([
    ['a file in its directory', aFileIn(DIRECTORY), 1],
    ['another protocol', { ...aFileIn(DIRECTORY), task_protocol_version: 1 }, 0],
    ['another reuse version', { ...aFileIn(DIRECTORY), artifact_reuse_version: 2 }, 0],
    ['another session', { ...aFileIn(DIRECTORY), session_id: 's2' }, 0],
    ['a day that does not exist', aFileIn('artifacts/2024-02-30/a'), 0],
    ['the year 0', aFileIn('artifacts/0000-01-01/a'), 0],
    ['a hidden directory', aFileIn('artifacts/2024-02-29/.a'), 0],
    ['a directory that is too deep', aFileIn(`${DIRECTORY}/b`), 0],
    ['a file beside its directory', aFileIn(DIRECTORY, `${DIRECTORY}2/a.py`), 0],
    ['a file that climbs out', aFileIn(DIRECTORY, `${DIRECTORY}/../a.py`), 0],
  ])('with %s', (_, fields, count) => {
    expect(announced({ task: aTask(fields) })).toHaveLength(count)
  })

  it('lists a draft that was saved as the saved resource, and reveals no asset', () => {
    const assets = [
      { kind: 'factor_draft', id: 'd1', factor_id: 'f1', source_revision: 1 },
      { kind: 'factor_draft', id: 'd2', factor_id: 'f1', source_revision: 0 },
      { kind: 'file', id: 'a.py' },
    ]
    expect(announced({ task: aTask({ assets }) })).toMatchObject([
      { resource: { kind: 'factor', id: 'f1', draft_id: 'd1', source_run_id: 'r1' }, mayReveal: false },
      { resource: { kind: 'factor_draft', id: 'd2' }, mayReveal: false },
    ])
  })
})

it("gives an event's text to its one resource, never to several", () => {
  const resource = { kind: 'file', id: 'a.py', content: 'own' }
  const texts = (data: object) => announced({ content: 'event', ...data }).map(({ resource }) => resource.content)

  expect(texts({ resource })).toEqual(['event'])
  expect(texts({ resource, task: aTask(aFileIn(DIRECTORY)) })).toEqual([undefined, 'event'])
  expect(texts({ resources: [resource, { kind: 'file', id: 'b.py' }] })).toEqual(['own', undefined])
})

describe('a resource', () => {
  it.each([
    [
      { kind: 'file', id: 'out/a.py' },
      { tabKind: 'file', path: 'out/a.py' },
    ],
    [
      { kind: 'file', id: 'a.py', factor_id: 'f1' },
      { tabKind: 'factor', id: 'f1' },
    ],
    [
      { kind: 'strategy_draft', id: 'd1' },
      { tabKind: 'strategy', isDraft: true, draftId: 'd1' },
    ],
    [
      { kind: 'factor_analysis', id: 'a1', factor_id: 'f1' },
      { id: 'f1', target: { type: 'run', id: 'a1' } },
    ],
    [
      { kind: 'strategy_tuning', id: 't1', strategy_id: 's9', run_id: 'b1' },
      { tabKind: 'strategy', id: 's9', target: { type: 'tuning', id: 't1' } },
    ],
    [{ kind: 'factor', id: 'f1', run_id: 'a1', tuning_id: 't1' }, { target: { type: 'run', id: 'a1' } }],
  ])('%j is shown', (resource, output) => {
    expect(readOutput(resource)).toMatchObject(output)
  })

  it.each([
    { kind: 'file', id: '/etc/passwd' },
    { kind: 'file', id: 'a', path: 'out/../../a' },
    { kind: 'file', id: 'c:\\a' },
    { kind: 'factor', id: '' },
    { kind: 'constructor', id: 'a' },
  ])('%j is refused', resource => {
    expect(readOutput(resource)).toBeNull()
  })
})
