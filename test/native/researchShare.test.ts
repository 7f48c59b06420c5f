import { expect, it } from 'vitest'
import { SampleResearch } from '@gateway/research/samples'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'
import { readPoster } from '@test/support/exportedFiles'

type Callback = (...args: unknown[]) => void
type ShellWindow = { plus: { io: object; gallery: object }; writtenFile: string; savedFile?: string }

/** Gives the shell room for one file, and a photo album. Runs in the shell. */
function offerAlbum() {
  const shell = window as unknown as ShellWindow
  const writer = {
    onwrite() {},
    seek() {},
    writeAsBinary(base64: string) {
      shell.writtenFile = base64
      writer.onwrite()
    },
  }
  const open = (_name: string, _options: object, done: Callback) => done(entry)
  const entry: object = { getDirectory: open, getFile: open, createWriter: (done: Callback) => done(writer) }
  Object.assign(shell.plus.io, { resolveLocalFileSystemURL: (_path: string, done: Callback) => done(entry) })
  shell.plus.gallery = {
    save(_path: string, done: Callback) {
      shell.savedFile = shell.writtenFile
      done({})
    },
  }
}

/** A browser loads no "file:" address, so images get the written file instead. Runs in the view. */
function showWrittenFile() {
  const { set } = Object.getOwnPropertyDescriptor(HTMLImageElement.prototype, 'src')!
  Object.defineProperty(HTMLImageElement.prototype, 'src', {
    set(address: string) {
      const written = `data:image/png;base64,${(parent as unknown as ShellWindow).writtenFile}`
      set!.call(this, address.includes('/canvas/') ? written : address)
    },
  })
}

it('saves a poster to the album from which the link can be read', async () => {
  const { id, strategy_id } = SampleResearch.strategy_backtest
  const app = await openNative({
    signedIn: true,
    route: `${MAIN_ROUTE}?strategy_id=${strategy_id}&run_id=${id}`,
  })
  const view = await app.waitForRoute(MAIN_ROUTE)
  await view.getByRole('tab', { name: '策略回测' }).tap()
  await app.page.evaluate(offerAlbum)
  await view.evaluate(showWrittenFile)

  await view.getByLabel('分享策略回测结果').tap()
  await view.locator('.poster[aria-busy=false] .poster__image').waitFor()
  await view.getByText('下载图片').tap()
  await view.getByText('已保存图片到相册').waitFor()

  const png = Buffer.from(await app.page.evaluate(() => (window as unknown as ShellWindow).savedFile!), 'base64')
  const link = `http://mirt.localhost/mirt/share/backtest/${app.gateway.research.shareTokenOf(id)}`
  expect(await readPoster(app.page, png)).toEqual({ width: 840, height: 950, link })
})
