/*
 * Sends a picked chat file through an upload that fails once, retries it by its card and compares
 * the stored bytes.
 */
import { randomBytes } from 'node:crypto'
import { expect, it } from 'vitest'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openWeixin } from '@test/harness/weixin'
import { createWeixinFiles } from '@test/harness/weixinHost/files'

it('uploads a file from a chat byte for byte, on the second try', async () => {
  const { picks, wx } = createWeixinFiles()
  const mp = await openWeixin({ route: MAIN_ROUTE, signedIn: true, wx })
  // Random bytes would not survive being treated as text.
  const content = randomBytes(70_000)
  picks.push([{ name: '持仓.xlsx', content }])
  // The gateway answers the content upload with 502, which brings up the retry button.
  mp.gateway.faults.answer('PUT workspace/uploads/:id/content', 502)

  const attach = await mp.findByLabel('添加文件')
  await mp.waitFor('the composer', () => !mp.attribute(attach, 'aria-disabled'))
  await mp.tap(attach)
  await mp.tapLabel('重试 持仓.xlsx')
  await mp.waitFor('the reference', () => mp.findAll('.upload-card').length === 0 && mp.text().includes('持仓.xlsx'))
  expect(mp.gateway.workspace.filesOf(1001).read('uploads/持仓.xlsx')).toEqual(content)
})
