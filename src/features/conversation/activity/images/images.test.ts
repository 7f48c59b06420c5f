/*
 * Covers the way of a run image from its reported fields to a picture: reading its path, checking
 * its block, choosing which images are results, and loading one with the user's credential. The
 * loading cases run the real loadRunImage and replace only the global fetch and the credential
 * provider, which load resets to the first user on each call.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { anImage, StoredImage } from '@test/support/turns'
import { credentialProvider, installAuthFailureHandler } from '@/services/api/authGates'
import { imageSourcePath, workspaceImagePath } from './imagePaths'
import { loadRunImage } from './loadRunImage'
import { runImageInfo } from './runImageInfo'
import { splitRunImages } from './splitRunImages'

// Vitest hoists this call above the imports, so loadRunImage already receives the browser variant
// when it is loaded.
vi.mock('./downloadImage', () => import('./downloadImage.h5'))

// Each row holds the reported path, then the strict and the lenient result. "./charts//a.png" is
// refused by the strict form and tidied to "charts/a.png" by the lenient one.
it.each([
  ['/home/mirt/workspace/a/b.png', 'a/b.png', 'a/b.png'],
  ['./charts//a.png', undefined, 'charts/a.png'],
  ['/home/mirt/workspace/x/./y.png', undefined, 'x/y.png'],
  ...['/home/mirt/workspace/', '/tmp/a.png', 'a/../b.png', 'file:a.png', 'a\\b', 'a\x7f', ''].map(path => [
    path,
    undefined,
    undefined,
  ]),
])('reads the path "%s" strictly and leniently', (path, strict, lenient) => {
  expect([imageSourcePath(path), workspaceImagePath(path)]).toEqual([strict, lenient])
})

// 20_971_520 is exactly 20 * 1024 * 1024, so the limit itself passes and one byte more fails.
// "toString" exists on every plain object but is no error code of the table.
it.each([
  [{ ...StoredImage, size_bytes: 20_971_520 }, 'r1', true],
  [{ ...StoredImage, size_bytes: 20_971_521 }, 'r1', false],
  [{ ...StoredImage, mime_type: 'image/svg+xml' }, 'r1', false],
  [{ ...StoredImage, error_code: 'native_image_invalid' }, 'r1', false],
  [{ content_index: 0, error_code: 'native_image_invalid' }, 'r1', true],
  [{ content_index: 0, error_code: 'toString' }, 'r1', false],
  [StoredImage, 'r/1', false],
])('checks an image block (%#)', (image, runId, isValid) => {
  expect(runImageInfo(anImage('i', { image }), runId) !== undefined).toBe(isValid)
})

it('delivers the latest picture of a file, where the file first appeared', () => {
  const written = (seq: number) =>
    anImage(`v${seq}`, { seq, name: 'plot', tool_call_id: `c${seq}`, image_source_path: 'a.png' })
  // The three pictures of a.png have seq 5, 9 and 7. The highest seq wins, not the last in the
  // list, and v9 takes the place of v5, ahead of "other". Call c1 is listed as a read, so its
  // image is left out.
  const blocks = [written(5), anImage('other'), written(9), written(7), anImage('read', { tool_call_id: 'c1' })]
  const readAttempts = [{ run_id: 'r1', tool_call_id: 'c1' }]
  expect(splitRunImages({ runId: 'r1', runIds: ['r1'], blocks, readAttempts }).map(block => block.id)).toEqual([
    'v9',
    'other',
  ])
})

describe('loading in a browser', () => {
  const signIn = (token: string) => (credentialProvider.current = () => ({ token, userId: '1', locale: 'zh-CN' }))
  function load(reply: () => Response, runId = 'r1') {
    signIn('first')
    vi.stubGlobal('fetch', async () => reply())
    return loadRunImage(runId, StoredImage.image_id)
  }
  const ofType = (type: string) => () => new Response('bytes', { headers: { 'Content-Type': type } })
  afterEach(() => void vi.unstubAllGlobals())

  it('takes only the listed types, from a well-formed address', async () => {
    expect((await load(ofType('image/png; q=1'))).src).toMatch(/^blob:/)
    await expect(load(ofType('image/svg+xml'))).rejects.toThrow('图片格式不受支持')
    await expect(load(ofType('image/png'), '..')).rejects.toThrow('图片信息无效')
  })

  it('ends the session on a 401, unless another user has signed in meanwhile', async () => {
    const signOut = vi.fn(async () => {})
    installAuthFailureHandler(signOut)
    const refusal = () => new Response('', { status: 401 })
    // The stub signs in the second user before it answers, so the account check after the download
    // fails before the 401 is acted on.
    await expect(load(() => (signIn('second'), refusal()))).rejects.toThrow('登录状态已变化')
    // Lets pending promises settle, so that a late sign-out would still be noticed.
    await new Promise(resolve => setTimeout(resolve))
    expect(signOut).not.toHaveBeenCalled()

    await expect(load(refusal)).rejects.toThrow('图片暂时无法读取，请重试')
    await vi.waitFor(() => expect(signOut).toHaveBeenCalledOnce())
  })
})
