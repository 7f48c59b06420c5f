// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { chooseFiles } from './chooseFiles.h5'
import { saveDownload } from './saveFile.h5'

const download = { url: '/a', headers: {}, fileName: '年报.pdf', checkpoint() {} }
let savedNames: string[]

beforeEach(() => {
  savedNames = []
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  Object.assign(URL, { createObjectURL: () => 'blob:a', revokeObjectURL: vi.fn() })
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
  document.querySelector('input[type=file][multiple]')!.dispatchEvent(new Event('cancel'))
  await expect(picking).rejects.toThrow('已取消选择文件')
  expect(document.querySelector('input')).toBeNull()

  vi.stubGlobal('navigator', { userActivation: { isActive: false } })
  await expect(chooseFiles(2)).rejects.toThrow('已取消选择文件')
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
  const silence = (_url: string, { signal }: RequestInit) =>
    new Promise((_, reject) => signal?.addEventListener('abort', reject))
  vi.stubGlobal('fetch', silence)
  await Promise.all([expect(saveDownload(download)).rejects.toThrow('下载失败'), vi.advanceTimersByTimeAsync(120_000)])
})
