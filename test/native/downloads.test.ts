import { expect, it } from 'vitest'
import { SampleResearch } from '@gateway/research/samples'
import { SampleAccounts } from '@gateway/simulation/samples'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'

type Callback = (...args: unknown[]) => void
type Io = { convertLocalFileSystemURL(path: string): string }
type ShellWindow = { plus: { io: Io; runtime: object }; viewed: string[][] }

/** Gives the shell a disk and a viewer that notes each file's name and text. Runs in the shell. */
function offerViewer() {
  const shell = window as unknown as ShellWindow
  const { io, runtime } = shell.plus
  const disk = new Map<string, string>()
  const nameOf = (path: string) => path.split('/').pop()!
  shell.viewed = []
  const folder: object = { getDirectory: (_name: string, _flags: object, done: Callback) => done(folder) }
  const entryOf = (path: string) => ({
    getParent: (done: Callback) => done(folder),
    async copyTo(_folder: object, name: string, done: Callback) {
      disk.set(name, await (await fetch(io.convertLocalFileSystemURL(path))).text())
      done({ toLocalURL: () => `_doc/export/${name}` })
    },
  })
  Object.assign(io, { resolveLocalFileSystemURL: (path: string, done: Callback) => done(entryOf(path)) })
  Object.assign(runtime, {
    openDocument: (path: string, _options: unknown, done: Callback) =>
      done(void shell.viewed.push([nameOf(path), disk.get(nameOf(path))!])),
  })
}

async function openWithViewer(query: string) {
  const app = await openNative({ route: `${MAIN_ROUTE}?${query}`, signedIn: true })
  const view = await app.waitForRoute(MAIN_ROUTE)
  await app.page.evaluate(offerViewer)

  async function download(buttonName: string) {
    await view.getByRole('button', { name: buttonName, exact: true }).tap()
    const file = await app.page.waitForFunction(() => (window as unknown as ShellWindow).viewed.shift())
    return file.jsonValue()
  }
  return { view, download }
}

it("hands a backtest's report and trades to the viewer under their names", async () => {
  const { id, strategy_id } = SampleResearch.strategy_backtest
  const { view, download } = await openWithViewer(`strategy_id=${strategy_id}&run_id=${id}`)
  await view.getByRole('tab', { name: '策略回测' }).tap()
  expect(await download('导出 PDF')).toEqual([`MIRT-策略回测-${id}.pdf`, expect.stringMatching(/^%PDF-[^]*%%EOF\s*$/)])
  expect(await download('下载完整成交记录')).toEqual([`交易时间线-${id}.csv`, expect.stringContaining('时间,标的,')])
})

it("hands a paper-trading account's report and log to the viewer under their names", async () => {
  const { view, download } = await openWithViewer(`section=trading&account_id=${SampleAccounts.stocks.id}`)
  expect(await download('下载日报')).toEqual(['simulation-daily-report.xlsx', expect.stringMatching(/^PK/)])
  await view.getByRole('tab', { name: '日志' }).tap()
  expect(await download('下载日志')).toEqual(['simulation-logs.txt', expect.any(String)])
})
