/*
 * Follows exported files up to the platform's document viewer. openWithViewer replaces
 * openDocument with a version that reads the file from the simulated disk and queues its type and
 * content, and nextViewed takes them out one at a time in the order they came.
 */
import { expect, it } from 'vitest'
import { SampleResearch } from '@gateway/research/samples'
import { SampleAccounts } from '@gateway/simulation/samples'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openWeixin } from '@test/harness/weixin'
import type { Call } from '@test/harness/weixinHost/files'

/** The viewer notes what it is handed. */
async function openWithViewer(query: string) {
  const viewed: { type: string; content: string }[] = []
  const wx = {
    openDocument({ filePath, fileType, success }: Call<{ filePath: string; fileType: string }>) {
      // mp is declared further down, so this may run only after openWeixin has resolved; a call
      // during the launch would throw.
      viewed.push({ type: fileType, content: String(mp.files.disk.get(filePath)) })
      success({})
    },
  }
  const mp = await openWeixin({ route: `${MAIN_ROUTE}?${query}`, signedIn: true, wx })
  // shift gives undefined while the queue is empty, which keeps the wait going, and no file is
  // handed out twice.
  const nextViewed = () => mp.waitFor('a file in the viewer', () => viewed.shift())
  return { mp, nextViewed }
}

it('exports a linked backtest, also when tapped as soon as it shows', async () => {
  const { id, strategy_id } = SampleResearch.strategy_backtest
  const { mp, nextViewed } = await openWithViewer(`strategy_id=${strategy_id}&run_id=${id}`)
  await mp.tapText('策略回测')
  await mp.tapLabel('导出 PDF')
  expect(await nextViewed()).toEqual({ type: 'pdf', content: expect.stringMatching(/^%PDF-/) })

  await mp.tapLabel('下载完整成交记录')
  expect(await nextViewed()).toEqual({ type: 'csv', content: expect.stringContaining('时间,标的,') })
})

it("hands a paper-trading account's report and log to the viewer", async () => {
  const { mp, nextViewed } = await openWithViewer(`section=trading&account_id=${SampleAccounts.stocks.id}`)
  await mp.tapText('下载日报')
  // An xlsx file is a zip archive, and those begin with "PK".
  expect(await nextViewed()).toEqual({ type: 'xlsx', content: expect.stringMatching(/^PK/) })

  await mp.tap(mp.findAll('.trading-tab').find(tab => tab.textContent?.includes('日志'))!)
  await mp.tapText('下载日志')
  expect((await nextViewed()).type).toBe('txt')
})
