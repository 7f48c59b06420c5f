// @vitest-environment jsdom
import { useFilePanelRig } from '@test/support/filePanel'
import { expect, it } from 'vitest'
import { nextTick } from 'vue'
import type { WorkspaceEntry } from '@/services/api/records/workspaceFiles'
import { buildFileMenuItems } from './menuItems'

/**
 * Both groups keep the order in which buildFileMenuItems lists its items, because the cases
 * compare one joined string.
 */
const USE = 'reference open download'
const CREATE = 'create-file create-directory'

const { open } = useFilePanelRig()

it.each<[Partial<WorkspaceEntry> | undefined, string]>([
  [undefined, `${CREATE} paste`],
  [{ path: 'a.py' }, `${USE} ${CREATE} copy cut paste path rename delete`],
  [{ path: 'AGENTS.md' }, `${USE} ${CREATE} copy cut paste path rename`],
  [{ path: 'Skills/CustomSkills', type: 'directory' }, `${USE} ${CREATE} copy paste path`],
  [{ path: 'Skills/MirtSkills/a.md' }, `${USE} copy path`],
  [{ path: '.git/config' }, `${USE} copy path`],
  [{ path: 'a.py', read_only: true }, `${USE} copy path`],
  [{ path: 'a.py', operation_pending: true }, `${CREATE} paste path`],
  [{ path: 'a', type: 'unsupported' }, `reference download ${CREATE} copy cut paste path rename delete`],
  [{ path: 'a', incomplete: true, operation_status: 'conflict' }, 'resume delete'],
  [{ path: 'a', incomplete: true }, ''],
])('enables for %o: %s', (fields, enabled) => {
  // Without fields the target stays undefined, which stands for the working directory; other cases
  // start as a file and override what they test.
  const target = fields && { type: 'file' as const, path: '', name: '', ...fields }
  // The clipboard is filled in each case, so whether paste is enabled depends on the location and
  // the entry alone.
  const items = buildFileMenuItems({ target, workingDirectory: '', clipboard: 'copy' })
  // Disabled items drop out here, so a disabled item and one that is left out look the same.
  expect(items.flatMap(item => (item.disabled ? [] : item.key)).join(' ')).toBe(enabled)
})

it('acts only on the menu that it raised last, and references an entry once', async () => {
  const { next, menu, emit, entry } = await open({}, { hosted: true, menuHosted: true })
  // Opens the menu, then reads the id from the request that was just emitted.
  const raise = () => (menu.open(entry('data')), emit.mock.lastCall?.[1].id)
  const stale = raise()
  // The first selection closes the menu, so the stale id that follows finds none open and does
  // nothing.
  for (const id of [raise(), stale]) menu.selectHostedMenu(id, 'reference')
  menu.selectHostedMenu(raise(), 'reference')
  await nextTick()
  expect(next.workspaceReferences).toEqual([{ kind: 'directory', path: 'data', name: 'data' }])
  expect(emit.mock.calls.filter(([event]) => event === 'reference')).toHaveLength(2)

  raise()
  // The order matters: the first call closes the menu and emits null, and the second finds nothing
  // left to close.
  expect([menu.consumeBack(), emit.mock.lastCall, menu.consumeBack()]).toEqual([true, ['menu', null], false])
})
