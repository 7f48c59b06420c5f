import { openWeixin } from '@test/harness/weixin'
import { expect, it } from 'vitest'

it('opens, edits and saves a file in small updates, opens its menu, and previews a sheet', async () => {
  const mp = await openWeixin({ route: 'pages-sub/next/index?section=files', signedIn: true })
  const disk = mp.gateway.workspace.filesOf(1001)
  const press = async (label: string) => mp.tap(await mp.findByAttribute('aria-label', label))
  const longText = 'x = 1\n'.repeat(5_000)
  disk.write('研究/rotation.py', longText)

  await mp.tapText('研究')
  await mp.tapText('rotation.py')
  await mp.tap('.file-text .code-row__code')
  const area = await mp.find('.file-text wx-textarea')
  mp.updateBytes.length = 0
  await mp.type(area, `${longText}y = 2`)
  await mp.waitFor('the save', () => disk.read('研究/rotation.py')?.toString().endsWith('y = 2'))
  expect(mp.updateBytes.reduce((sum, bytes) => sum + bytes)).toBeLessThan(longText.length / 2)

  await press('返回文件列表')
  await press('文件操作 rotation.py')
  await mp.tapText('复制')
  await mp.waitForText('已复制 1 项')
  await mp.tapText('组合明细.xlsx')
  await mp.waitForText('记录 1–100 / 131')
  await press('下一页')
  await mp.waitForText('记录 101–131 / 131')
})
