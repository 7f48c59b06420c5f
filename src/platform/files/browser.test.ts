// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { chooseFiles } from './chooseFiles.h5'
import { saveDownload } from './saveFile.h5'
import * as elsewhere from './transferRequest'
import { sendTransfer } from './transferRequest.h5'

/**
 * Its checkpoint lets everything pass; a test that needs another one replaces just that field.
 */
const download = { url: '/a', headers: {}, fileName: '年报.pdf', checkpoint() {} }
let savedNames: string[]

beforeEach(() => {
  savedNames = []
  // Only the time-outs are faked; promises settle as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  Object.assign(URL, { createObjectURL: () => 'blob:a', revokeObjectURL: vi.fn() })
  // Stands in for the browser's saving and records the suggested name. It must be a `function`,
  // since `this` is the clicked link.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    savedNames.push(this.download)
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('ends a pick that the user cancels, and one that the browser would ignore', async () => {
  const picking = chooseFiles(2)
  // Finding the input by `multiple` also checks that a count of 2 allows several files.
  document.querySelector('input[type=file][multiple]')!.dispatchEvent(new Event('cancel'))
  await expect(picking).rejects.toThrow('已取消选择文件')
  expect(document.querySelector('input')).toBeNull()

  vi.stubGlobal('navigator', { userActivation: { isActive: false } })
  await expect(chooseFiles(2)).rejects.toThrow('已取消选择文件')
})

it('starts anew after a pick whose end the browser has not told', async () => {
  const forgotten = vi.fn()
  // This promise never settles: the second call takes over the same input and replaces both of its
  // handlers.
  chooseFiles(2).finally(forgotten)
  const picking = chooseFiles(2)
  const inputs = document.querySelectorAll('input')
  expect(inputs).toHaveLength(1)
  // A script cannot fill an input with a plain array, so a property of its own hides the inherited
  // `files`.
  Object.defineProperty(inputs[0], 'files', { value: [new File(['abc'], 'a.csv')] })
  inputs[0].dispatchEvent(new Event('change'))
  expect(await picking).toMatchObject([{ name: 'a.csv', size: 3 }])
  expect(forgotten).not.toHaveBeenCalled()
})

it('hands a download to the browser, and frees it only later', async () => {
  vi.stubGlobal('fetch', async () => new Response('abc'))
  await saveDownload(download)
  expect(savedNames).toEqual(['年报.pdf'])
  expect(URL.revokeObjectURL).not.toHaveBeenCalled()
  vi.advanceTimersByTime(4000)
  expect(URL.revokeObjectURL).toHaveBeenCalledWith('blob:a')
})

it('saves neither an error page nor what a checkpoint has stopped', async () => {
  // `fetch` resolves for a 403 as well, so the status has to be looked at before anything is
  // saved.
  vi.stubGlobal('fetch', async () => new Response('', { status: 403 }))
  await expect(saveDownload(download)).rejects.toThrow('下载失败（HTTP 403）')

  vi.stubGlobal('fetch', async () => new Response('abc'))
  const checkpoint = () => {
    throw new Error('账户已变化')
  }
  await expect(saveDownload({ ...download, checkpoint })).rejects.toThrow('账户已变化')
  expect(savedNames).toEqual([])
})

it('gives a download up that is never answered', async () => {
  // Settles only through the abort signal, so the download can end by its own time-out alone.
  const silence = (_url: string, { signal }: RequestInit) =>
    new Promise((_, reject) => signal?.addEventListener('abort', reject))
  vi.stubGlobal('fetch', silence)
  // Both run together: awaiting the rejection first would hang, because the faked clock would
  // never move on.
  await Promise.all([expect(saveDownload(download)).rejects.toThrow('下载失败'), vi.advanceTimersByTimeAsync(120_000)])
})

describe('an upload that takes longer than its time-out', () => {
  const upload = { url: '/a', method: 'PUT', headers: {}, data: new Blob(['abc']), timeoutMs: 120_000 } as const

  it('goes on while there is progress', async () => {
    const calls: XMLHttpRequest[] = []
    vi.spyOn(XMLHttpRequest.prototype, 'send').mockImplementation(function (this: XMLHttpRequest) {
      calls.push(this)
    })
    const abort = vi.spyOn(XMLHttpRequest.prototype, 'abort')
    const sent = sendTransfer(upload)
    // Ten minutes in all, five times the time-out, yet never more than 60 of the allowed 120
    // seconds without progress.
    for (let minute = 0; minute < 10; minute++) {
      vi.advanceTimersByTime(60_000)
      calls[0].upload.dispatchEvent(new ProgressEvent('progress'))
    }
    // Counted from the last progress: 119,999 ms are still fine, and the next one completes the
    // 120,000.
    vi.advanceTimersByTime(119_999)
    expect(abort).not.toHaveBeenCalled()
    vi.advanceTimersByTime(1)
    expect(abort).toHaveBeenCalledOnce()
    // With `send` replaced no request is under way, so the event that ends the upload is sent by
    // hand.
    calls[0].dispatchEvent(new ProgressEvent('abort'))
    await expect(sent).rejects.toBeDefined()
  })

  it('has the time that a slow network needs where no progress is told', () => {
    const request = vi.mocked(uni.request).mockReturnValue({} as never)
    // 50 MiB are 52,428,800 bytes; more than 25 minutes for them allows for a network of about 35
    // kB per second.
    void elsewhere.sendTransfer({ ...upload, data: new ArrayBuffer(50 * 2 ** 20) })
    expect(request.mock.calls[0][0].timeout).toBeGreaterThan(25 * 60_000)
  })
})
