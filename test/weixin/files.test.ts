/*
 * Works with files in the mini program while the same files also change on the gateway's disk. The
 * tests write through filesOf(1001), the signed-in user's workspace, to play the agent, and read
 * it to see what was saved. Others watch the update sizes, the copy made for the picture viewer,
 * and the caret.
 */
import { MAIN_ROUTE } from '@test/harness/builds'
import { openWeixin } from '@test/harness/weixin'
import { createWeixinFiles, type Call } from '@test/harness/weixinHost/files'
import { STOCK_TABLE_HEAD, stockRows } from '@test/support/longTable'
import { expect, it, vi } from 'vitest'

it('opens, edits and saves a file in small updates, opens its menu, and previews a sheet', async () => {
  const mp = await openWeixin({ route: `${MAIN_ROUTE}?section=files`, signedIn: true })
  const disk = mp.gateway.workspace.filesOf(1001)
  const longText = 'x = 1\n'.repeat(5_000)
  disk.write('研究/rotation.py', longText)

  await mp.tapText('研究')
  await mp.tapText('rotation.py')
  await mp.tap('.file-text .code-row__code')
  const area = await mp.find('.file-text wx-textarea')
  mp.updateBytes.length = 0
  await mp.type(area, `${longText}y = 2`)
  await mp.waitFor('the save', () => disk.read('研究/rotation.py')?.toString().endsWith('y = 2'))
  // The text has 30,000 characters, so sending it even once would break the limit of 15,000 bytes.
  expect(mp.updateBytes.reduce((sum, bytes) => sum + bytes)).toBeLessThan(longText.length / 2)

  // Changing the file behind the editor's back makes the next edit collide with a newer version.
  disk.write('研究/rotation.py', '# agent')
  await mp.type(area, `${longText}y = 23`)
  await mp.waitForText('# agent')
  mp.updateBytes.length = 0
  await mp.type(area, `${longText}y = 234`)
  // Only the text before the 磁盘新版本 label is searched, so the match has to come from the draft.
  await mp.waitFor('the draft in the conflict', () => mp.text().split('磁盘新版本')[0].includes('y = 234'))
  expect(mp.updateBytes.reduce((sum, bytes) => sum + bytes)).toBeLessThan(longText.length / 2)

  await mp.tapLabel('返回文件列表')
  await mp.tapLabel('文件操作 rotation.py')
  await mp.tapText('复制')
  await mp.waitForText('已复制 1 项')
  await mp.tapText('组合明细.xlsx')
  // 131 records fill one page of 100 and leave 31 for the second.
  await mp.waitForText('记录 1–100 / 131')
  await mp.tapLabel('下一页')
  await mp.waitForText('记录 101–131 / 131')
})

it('shows a long document in small updates, whatever it is made of', async () => {
  const mp = await openWeixin({ route: `${MAIN_ROUTE}?section=files`, signedIn: true })
  const table = STOCK_TABLE_HEAD + stockRows(1000).join('')
  const lines = '买入 600519.SH 100 股\n'.repeat(20_000)
  // These 1,500,000 characters alone are more than five times the largest update allowed, so the
  // picture can't travel inside one.
  const picture = `![净值](data:image/png;base64,${'A'.repeat(1_500_000)})`
  mp.gateway.workspace.filesOf(1001).write('研究/复盘.md', [table, lines, picture, '完'].join('\n\n'))

  await mp.tapText('研究')
  await mp.tapText('复盘.md')
  await mp.waitFor('the document', () => mp.findAll('.file-text wx-rich-text').length > 0)
  expect(Math.max(...mp.updateBytes)).toBeLessThan(256 * 1024)
})

it('hands a picture to the system’s viewer as a file, keeps no older copy, and tells when it fails', async () => {
  const files = createWeixinFiles()
  const previewImage = vi.fn((call: Call<{ current: string }>) => call.success({}))
  // A copy left by an earlier launch lies on the disk before the app starts.
  files.disk.set('wxfile://usr/mirt-1-picture.png', Buffer.from('of an earlier launch'))
  const mp = await openWeixin({
    route: `${MAIN_ROUTE}?section=files`,
    signedIn: true,
    wx: { ...files.wx, previewImage },
  })

  await mp.tapText('报告')
  await mp.tapText('净值曲线.png')
  await mp.tap('.preview-picture')
  await mp.waitFor('the viewer', () => previewImage.mock.calls.length > 0)
  const picture = mp.gateway.workspace.filesOf(1001).read('报告/净值曲线.png')
  // Comparing the whole disk proves two things: the viewer got a path to the picture's exact
  // bytes, and the older copy is gone.
  expect([...files.disk]).toEqual([[previewImage.mock.calls[0][0].current, picture]])

  previewImage.mockImplementation(call => call.fail({ errMsg: 'previewImage:fail' }))
  await mp.tap('.preview-picture')
  await expect.poll(() => mp.toasts, { timeout: 20_000 }).toContain('图片暂时无法打开')
})

it('finds the caret again when the agent changes the file that is being edited', async () => {
  // The platform reports the caret at 7, just behind the "b" of the second line, since "a = 1" and
  // its line break take up 0 to 5.
  const getSelectedTextRange = (call: Call<object>) => call.success({ start: 7, end: 7 })
  const mp = await openWeixin({ route: `${MAIN_ROUTE}?section=files`, signedIn: true, wx: { getSelectedTextRange } })
  const disk = mp.gateway.workspace.filesOf(1001)
  disk.write('研究/rotation.py', 'a = 1\nb = 2')
  await mp.tapText('研究')
  await mp.tapText('rotation.py')
  await mp.tap('.file-text .code-row__code')
  const area = await mp.find('.file-text wx-textarea')

  disk.write('研究/rotation.py', '# agent\na = 1\nb = 2')
  // Hiding and showing the app makes it look at the file again.
  mp.hide()
  mp.show()
  await expect.poll(() => mp.attribute(area, 'value'), { timeout: 20_000 }).toContain('# agent')
  // The new first line adds eight characters with its line break, so the caret moves from 7 to 15
  // and still stands behind the same "b".
  await expect.poll(() => mp.attribute(area, 'selection-start')).toBe(15)
  expect(mp.attribute(area, 'focus')).toBe(true)
})
