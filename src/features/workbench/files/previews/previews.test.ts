// @vitest-environment jsdom
import { useFilePanelRig } from '@test/support/filePanel'
import { until } from '@test/support/nextStore'
import { expect, it } from 'vitest'
import { readFilePreview } from '@/services/api/operations/workspaceReplies'
import { comeBack } from '@test/support/pageHooks'
import { pagerOf, pictureSource, tableOf } from './previewPages'

const SHEET = 'POST workspace/files/preview/sheet'

const { gateway, open } = useFilePanelRig()

// The first case has no limit, so pptx gives one slide per page and 2 + 1 < 3 is false. The third
// shows that a known total outweighs truncated; the fourth has no total, so truncated decides.
it.each([
  [{ type: 'document', format: 'pptx', unit: 'slide', total_units: 3 }, 2, '幻灯片 3–3 / 3', false],
  [{ type: 'document', format: 'docx', unit: 'block', total_units: 45 }, 20, '文档段落 21–40 / 45', true],
  [{ type: 'table', limit: 50, total_rows: 100, truncated: true }, 50, '记录 51–100 / 100', false],
  [{ type: 'table', truncated: true }, 0, '记录 0–0 / 0', true],
])('pages %o', (reply, offset, text, hasNext) => {
  expect(pagerOf(readFilePreview(reply), offset)).toMatchObject({ text, hasNext })
})

it('shows only the bytes of plain pictures', () => {
  // The bare PNG prefix is refused too, because the pattern asks for at least one character after
  // the comma.
  const others = [
    'data:image/svg+xml;base64,AA==',
    'data:text/html;base64,AA==',
    'data:image/png;base64,',
    'https://a/b.png',
  ]
  expect([...others, 'data:image/png;base64,AA=='].filter(pictureSource)).toEqual(['data:image/png;base64,AA=='])
})

it.each([
  ['研究/路演.pptx', { total_units: 3, blocks: [{ text: '行业轮动策略', level: 1 }, { list: true }, { list: true }] }],
  ['报告/行业轮动纪要.docx', { unit: 'block', limit: 20, total_units: 4 }],
  ['报告/净值曲线.png', { data_url: expect.stringContaining('data:image/png') }],
  ['报告/年报.pdf', { type: 'pdf' }],
  [
    't.csv',
    {
      columns: ['a', 'a'],
      rows: [
        ['1,5', 'say "buy"'],
        ['', '2'],
      ],
    },
  ],
])('previews %s', async (path, content) => {
  // The file has a comma and doubled quotes inside quoted cells, a repeated column name and an
  // empty cell; all must survive parsing.
  const { preview, openFile } = await open({ 't.csv': 'a,a\r\n"1,5","say ""buy"""\r\n,2\r\n' })
  await openFile(path)
  expect(preview.content).toMatchObject(content)
})

it('orders and filters a sheet, and keeps its controls true to the rows on screen', async () => {
  const { preview, actions, openFile } = await open()
  await openFile('研究/组合明细.xlsx')
  await preview.showPage(0, { headerRow: true, sortColumn: 5, sortDirection: 'desc' })
  // No name starts with both words, yet rows are expected, so two values on one column widen the
  // result.
  for (const value of ['半导体', '黄金']) {
    preview.newFilter = { column: 2, operator: 'startsWith', value }
    await preview.addFilter()
  }
  const { columns, rows } = tableOf(preview.content!)!
  // tableOf puts the row number first, so sheet column 5 is found at index 6 and column 2 at index
  // 3.
  expect([columns[0], columns[6], rows.length, rows[0][3], rows[0][6]]).toEqual(['行号', '数量', 32, '黄金ETF', 4000])

  // The failed removal must leave the filter in the query; both values on column 2 count there as
  // one filter.
  gateway.faults.answer(SHEET, 500, { message: '磁盘繁忙' })
  await preview.removeFilter(2)
  expect([actions.error, preview.query.filters.length]).toEqual(['磁盘繁忙', 1])
  await preview.showSheet(1)
  // Changing the sheet drops sorting and filters but keeps the header row setting.
  expect(preview.query).toMatchObject({ headerRow: true, sortColumn: -1, filters: [] })
  expect(preview.content?.total_rows).toBe(4)
})

it('goes back to the first page only when the file has changed, and sends no revision then', async () => {
  const { preview, openFile, disk } = await open()
  await openFile('研究/组合明细.xlsx')
  await preview.showPage(100)
  // This revision differs from the preview's although the file is the same. On its first look the
  // poll refreshes at the current offset, which makes the third sheet request after opening and
  // paging.
  gateway.faults.answer('POST workspace/files/revisions', 200, {
    revisions: [{ path: '研究/组合明细.xlsx', status: 'file', revision: 'in other terms' }],
  })
  await comeBack()
  await until(() => gateway.requests(SHEET).length === 3 && !preview.isLoading)
  expect(preview.page.offset).toBe(100)

  // Rewriting the same content counts as a change now that a revision has been seen, so the poll
  // refreshes from offset 0.
  disk.write('研究/组合明细.xlsx', disk.read('研究/组合明细.xlsx')!)
  await comeBack()
  await until(() => preview.page.offset === 0)
  expect(gateway.requests(SHEET)[3].body).not.toHaveProperty('revision')
})

it('opens a previewed file as text, unless it is none', async () => {
  const { file, preview, actions, openFile } = await open({ 't.csv': 'a\n' })
  await openFile('报告/净值曲线.png')
  await file.openAsText()
  expect([file.hasDraft, actions.error]).toEqual([false, expect.stringContaining('不是文本')])
  const tab = await openFile('t.csv')
  await file.openAsText()
  expect([tab.draft, preview.content]).toEqual(['a\n', null])
})
