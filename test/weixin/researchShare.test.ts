/*
 * Shares a factor analysis as a poster and saves it to the photo album, first refused and then
 * allowed. The platform's canvas and album calls are replaced by the wx object of the test, which
 * records what is drawn and which files are saved.
 */
import { expect, it } from 'vitest'
import { SampleResearch } from '@gateway/research/samples'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openWeixin } from '@test/harness/weixin'
import { createRecordingCanvas } from '@test/harness/weixinHost/canvas'
import type { Call } from '@test/harness/weixinHost/files'

it('draws a poster, and saves it once the album may be used', async () => {
  const { id, factor_id } = SampleResearch.factor_analysis
  const drawn: unknown[][] = []
  const album: string[] = []
  // Read at each save, so flipping it later changes the answer without reopening the app.
  let isAlbumAllowed = false
  const wx = {
    // The recorded context gets a draw that reports completion at once, so the export step can
    // follow.
    createCanvasContext: () =>
      Object.assign(createRecordingCanvas(drawn).getContext(), { draw: (_keep: boolean, done: () => void) => done() }),
    canvasToTempFilePath: ({ success }: Call<object>) => success({ tempFilePath: 'wxfile://tmp/poster.png' }),
    saveImageToPhotosAlbum({ filePath, success, fail }: Call<{ filePath: string }>) {
      if (!isAlbumAllowed) return fail({ errMsg: 'saveImageToPhotosAlbum:fail auth deny' })
      album.push(filePath)
      success({})
    },
  }
  const mp = await openWeixin({ route: `${MAIN_ROUTE}?factor_id=${factor_id}&run_id=${id}`, signedIn: true, wx })

  await mp.tapText('因子分析')
  await mp.tapLabel('分享因子分析结果')
  // The load event is fired by hand, and the progress text must be gone after it.
  await mp.fire('.poster__image', 'load')
  expect(mp.text()).not.toContain('正在生成分享图片…')
  expect(drawn).toContainEqual(['fillText', '扫码查看完整因子分析', 178, 810])

  await mp.tapText('下载图片')
  await mp.waitForText('请允许访问相册后重试。')
  isAlbumAllowed = true
  await mp.tapText('下载图片')
  await mp.waitForText('已保存图片到相册')
  expect(album).toEqual(['wxfile://tmp/poster.png'])
})
