// @vitest-environment jsdom
import { useFilePanelRig } from '@test/support/filePanel'
import { lendCredential } from '@test/support/gateway'
import { until } from '@test/support/nextStore'
import { comeBack } from '@test/support/pageHooks'
import { expect, it } from 'vitest'
import { nextTick } from 'vue'

const TREE = 'GET workspace/tree'
const REVISIONS = 'POST workspace/tree/revisions'

const { gateway, open } = useFilePanelRig()
/**
 * The slash leaves out the directory itself and siblings that merely start with its name.
 */
const under = (paths: string[], directory: string) => paths.filter(path => path.startsWith(`${directory}/`))

it('pages a directory without doubling a row, and keeps its extent over a reload', async () => {
  const { tree, listed, disk } = await open()
  for (const path of ['研究', '研究/草稿', '研究/日志']) await tree.toggleDirectory(path)
  expect(listed()).toEqual(expect.arrayContaining(['(empty)', '(more)']))

  // Written between two pages, the file shifts the listing by one, so the second page repeats a
  // row: 100 + 100 - 1 = 199. The reload then asks for 199 rows in one page, which now include the
  // new file.
  disk.write('研究/日志/a.log', '')
  await tree.loadMoreOf('研究/日志')
  expect(under(listed(), '研究/日志')).toHaveLength(199)
  await tree.refresh()
  expect(under(listed(), '研究/日志')).toHaveLength(199)
  expect(listed()).toContain('研究/日志/a.log')
})

it('leaves no directory loading, whatever else loads or fails', async () => {
  const { tree, actions, listed } = await open()
  const held = gateway.faults.hold(TREE)
  const expanding = tree.toggleDirectory('data')
  await held.arrived
  // The reload skips `data` because it is still loading, and keeps its state, so the held reply
  // remains the newest request and is accepted.
  await tree.refresh()
  held.release()
  await expanding
  expect(listed()).toContain('data/industry_daily.csv')

  // A failed first read clears the loading flag but leaves the directory unread, so it gets
  // neither a loading nor an empty row.
  gateway.faults.answer(TREE, 500, { message: '磁盘繁忙' })
  await tree.toggleDirectory('报告')
  expect([actions.error, listed().includes('(loading)')]).toEqual(['磁盘繁忙', false])
})

it('keeps a failed read on screen while the poll repeats it, and drops its message once that works', async () => {
  gateway.faults.answer(TREE, 500, { message: '磁盘繁忙' })
  const { tree, actions } = await open()
  const held = gateway.faults.hold(TREE)
  await comeBack()
  await held.arrived
  // The poll's read is silent, so the earlier message stays while it runs.
  expect([tree.hasFailed, actions.error]).toEqual([true, '磁盘繁忙'])

  held.release()
  await until(() => tree.isLoaded)
  // Polled, because `isLoaded` turns true inside the read, a moment before the failure is
  // forgotten.
  await expect.poll(() => [tree.hasFailed, actions.error]).toEqual([false, ''])
})

it('shows nothing of the last directory while the next one loads', async () => {
  const { next, tree, listed } = await open()
  await tree.openDirectory('研究/日志')
  const held = gateway.faults.hold(TREE)
  // Changed in the store and not through the tree, so this goes through the watcher on the working
  // directory.
  next.setWorkspaceDirectory('data')
  await held.arrived
  expect([listed(), tree.hasMore]).toEqual([[], false])
  held.release()
  await until(() => listed().join() === 'data/industry_daily.csv')
})

it('refreshes a standing search instead of replacing it', async () => {
  const { tree, search, listed, disk, idle } = await open({ 'x/needle-1.txt': '' }, { hosted: true })
  search.type('need')
  search.type('needle')
  await until(() => listed().join() === 'x/needle-1.txt')
  // The second keystroke restarts the typing pause, so `need` is never looked up.
  expect(gateway.requests('GET workspace/search')).toHaveLength(1)

  await idle()
  disk.write('needle-2.txt', '')
  await tree.refresh()
  expect(listed()).toEqual(['needle-2.txt', 'x/needle-1.txt'])
  // Closing with text in the field opens the working directory again, which also clears the text.
  search.close()
  await until(() => listed().includes('AGENTS.md'))
})

it('reloads only the directories that changed, and keeps its rows when none did', async () => {
  const { tree, listed, disk, openFile, file } = await open({ 'a.py': '' })
  for (const path of ['data', '报告']) await tree.toggleDirectory(path)
  await openFile('a.py')
  const [rows, loadCount] = [tree.rows, gateway.requests(TREE).length]
  await comeBack()
  // An unchanged tree gives nothing to wait for, so the open file's status shows that the poll has
  // run.
  await until(() => file.statusText === '已同步磁盘内容')
  expect(gateway.requests(REVISIONS)[0].body).toEqual({ paths: ['', 'data', '报告'] })
  // The same array, not just equal rows: `rows` is computed, so none of the tables behind it was
  // replaced.
  expect(tree.rows).toBe(rows)

  disk.write('data/new.csv', '')
  await comeBack()
  await until(() => listed().includes('data/new.csv'))
  expect(
    gateway
      .requests(TREE)
      .slice(loadCount)
      .map(request => request.query.path),
  ).toEqual(['data'])
})

// Each case hides the tree for a different reason; the test then lifts all of them at once.
it.each([{ panelActive: false }, { researchOnly: true }, { hosted: true, navigatorCollapsed: true }])(
  'loads no tree until it can be seen: %o',
  async hidden => {
    const { props, listed } = await open({}, hidden)
    expect(gateway.requests(TREE)).toEqual([])
    Object.assign(props, { panelActive: true, researchOnly: false, navigatorCollapsed: false })
    await until(() => listed().length > 0)
  },
)

it('shows the next user nothing of the last, and asks nothing in between', async () => {
  const { next, tree, listed } = await open()
  const held = gateway.faults.hold(TREE)
  const opening = tree.openDirectory('研究')
  await held.arrived
  next.clearUserState()
  // Lets the watchers run before the held reply arrives.
  await nextTick()
  held.release()
  await opening
  // Two requests are the first load and the opening of `研究`; the reply to the latter is dropped.
  expect([listed(), gateway.requests(TREE).length]).toEqual([[], 2])

  lendCredential(gateway, 1002)
  await next.initialize('1002')
  await until(() => listed().includes('AGENTS.md'))
  expect(listed()).not.toContain('研究')
})
