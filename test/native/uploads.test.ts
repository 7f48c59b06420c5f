/*
 * Uploads a picked document through a simulated iOS bridge while the gateway drops the reply to
 * the upload. The bridge is put into the running shell before the file button is tapped. The bytes
 * in the gateway's workspace are then compared with the originals, and the shell's call list shows
 * that the temporary copy was removed.
 */
import { randomBytes } from 'node:crypto'
import { expect, it } from 'vitest'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'

/** Gives the shell an iOS picker that picks one document at once, and a reader for its copy. Runs in the shell. */
function offerDocument({ name, base64 }: { name: string; base64: string }) {
  type Callback = (...args: unknown[]) => void
  // Set when the app registers its methods through `implements`, which has to happen before the
  // picker is presented.
  let delegate: Record<string, Callback>
  // Keyed by selector. Presenting the picker calls the delegate at once, as if the user had chosen
  // immediately; a selector that is not listed gets an empty object.
  const answers: Record<string, () => unknown> = {
    'presentViewController:animated:completion:': () => delegate['documentPicker:didPickDocumentsAtURLs:']({}, {}),
    presentedViewController: () => null,
    count: () => 1,
    lastPathComponent: () => name,
    'objectForKey:': () => atob(base64).length,
  }
  const shell = (window as unknown as { plus: { ios: object; io: object } }).plus
  shell.ios = {
    newObject: () => ({}),
    implements: (_protocol: string, methods: typeof delegate) => (delegate = methods),
    invoke: (_target: unknown, selector: string) => (selector in answers ? answers[selector]() : {}),
    deleteObject() {},
  }
  const entry = {
    file: (done: Callback) => done({}),
    // Recorded among the shell's own calls, which is where the test looks for it.
    remove: (done: Callback) => done(window.shell.calls.push('remove')),
  }
  Object.assign(shell.io, {
    resolveLocalFileSystemURL: (_path: string, done: Callback) => done(entry),
    FileReader: class {
      onload?: Callback
      readAsDataURL() {
        // The load handler runs inside this call, so it must be set beforehand.
        this.onload?.({ target: { result: `data:;base64,${base64}` } })
      }
    },
  })
}

it('uploads a document byte for byte though the reply is lost, and removes its copy', async () => {
  const app = await openNative({ signedIn: true, os: 'ios', storage: { 'mirt.ios.privacy-policy.version': 1 } })
  const view = await app.waitForRoute(MAIN_ROUTE)
  const content = randomBytes(200_001)
  await view.getByText('完整说明').first().waitFor()
  // The function is sent to the page as source text, so it can use only its argument and the
  // page's globals. Base64 carries the bytes, since the argument has to be serialisable.
  await app.page.evaluate(offerDocument, { name: '持仓.xlsx', base64: content.toString('base64') })
  app.gateway.faults.loseReply('PUT workspace/uploads/:id/content')

  await view.getByLabel('添加文件').tap()
  await view.getByLabel('移除引用 持仓.xlsx').waitFor()
  expect(app.gateway.workspace.filesOf(1001).read('uploads/持仓.xlsx')?.equals(content)).toBe(true)
  await expect.poll(() => app.calls()).toContain('remove')
})
