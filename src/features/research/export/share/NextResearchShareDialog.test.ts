// @vitest-environment jsdom
import { config, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { SampleResearch } from '@gateway/research/samples'
import { controlsOf, isDisabled } from '@test/support/controls'
import { lendCredential, useGateway } from '@test/support/gateway'
import { confirmDialog } from '@/components/dialog/dialogs'
import { makeAppConfig } from '@/platform/config'
import { paintPicture } from '@/platform/pictures/paintPicture'
import { savePicture } from '@/platform/pictures/savePicture'
import NextResearchShareDialog from './NextResearchShareDialog.vue'
import { shareLink } from './shareLink'

// Without a factory these mocks return undefined, so a test has to supply each answer it depends
// on: a confirmation, a picture path or a place of saving.
vi.mock('@/components/dialog/dialogs')
vi.mock('@/platform/pictures/paintPicture')
vi.mock('@/platform/pictures/savePicture')

const gateway = useGateway({ sampleData: false })
const runId = SampleResearch.strategy_backtest.id
/**
 * One path serves both directions: POST creates the share and DELETE revokes it.
 */
const SHARE = 'strategy-backtests/:run/share'

// A new Pinia for each test keeps store state from leaking into the next. Drawing succeeds by
// default, and a test overrides it with a one-time rejection.
beforeEach(() => {
  config.global.plugins = [createPinia()]
  lendCredential(gateway)
  vi.mocked(paintPicture).mockResolvedValue('poster.png')
})

/**
 * Creating the link and drawing the poster run after mounting, so these helpers poll for up to 4
 * seconds instead of reading the view at once.
 */
function open() {
  const view = mount(NextResearchShareDialog, { props: { kind: 'strategy', runId, title: '' } })
  const controls = controlsOf(view)
  const shows = (text: string) => expect.poll(() => view.text(), { timeout: 4000 }).toContain(text)
  const image = () => vi.waitFor(() => view.get('image'), 4000)
  // Waits until the control is enabled, because the share's actions return without effect while
  // their condition is false, and an early press would be lost.
  async function press(text: string) {
    await expect.poll(() => isDisabled(controls.control(text)), { timeout: 4000 }).toBe(false)
    await controls.press(text)
  }
  return { view, shows, image, press }
}

// An empty base path falls back to the configured default, whereas '/' strips to nothing and drops
// out of the link. Only outer slashes go: '//x/y/' becomes x/y. The slash and plus of the token
// are encoded, so it stays one path segment.
it.each([
  ['', 'https://a.example:8443/mirt/share/factor/a%2Fb%2B'],
  ['/', 'https://a.example:8443/share/factor/a%2Fb%2B'],
  ['//x/y/', 'https://a.example:8443/x/y/share/factor/a%2Fb%2B'],
])('builds the link below the base path %j', (shareBasePath, link) => {
  const config = makeAppConfig({ apiBaseUrl: 'https://a.example:8443/api', shareBasePath })
  expect(shareLink('factor', 'a/b+', config)).toBe(link)
})

// Three failures in turn: the reply has no token, so shareLink throws; the first drawing is
// rejected; then the image reports an error. Each has its own retry, and the last image loads.
it('recovers from a reply without a token, a failed drawing and an image that does not load', async () => {
  gateway.faults.answer(`POST ${SHARE}`, 200, { result: { title: 'x' } })
  vi.mocked(paintPicture).mockRejectedValueOnce(new Error('no canvas'))
  const { view, shows, image, press } = open()
  await shows('无法生成分享链接，请重试。')
  await press('重试')
  await press('重新生成图片')
  await (await image()).trigger('error')
  await press('重新生成图片')
  await (await image()).trigger('load')

  expect(view.text()).toContain(`/mirt/share/backtest/${gateway.research.shareTokenOf(runId)}`)
  expect(view.get('[aria-label^=放大查看]').attributes('aria-disabled')).toBe('false')
})

// 'auth deny' matches the pattern for refused access and gets the advice about permission. 'disk
// full' does not, and gets the general text.
it.each([
  ['saveImageToPhotosAlbum:fail auth deny', '请允许访问相册后重试。'],
  ['disk full', '无法保存图片，请重试。'],
])('explains the failure "%s" of saving', async (failure, text) => {
  // The second attempt succeeds, which lets the test check that the old error disappears.
  vi.mocked(savePicture).mockRejectedValueOnce(new Error(failure)).mockResolvedValueOnce('album')
  const { view, shows, press } = open()
  await press('下载图片')
  await shows(text)
  await press('下载图片')
  await shows('已保存图片到相册')
  expect(view.text()).not.toContain(text)
})

// The answers are used up in order: the first press is declined, the second is confirmed but meets
// the 500, and the third is confirmed and goes through.
it('revokes only when confirmed, and closes only when revoked', async () => {
  vi.mocked(confirmDialog).mockResolvedValueOnce(false).mockResolvedValue(true)
  gateway.faults.answer(`DELETE ${SHARE}`, 500)
  const { view, shows, press } = open()
  await press('撤销链接')
  await press('撤销链接')
  await shows('无法撤销分享链接，请重试。')
  // A single request after two presses proves that the declined question sent nothing, and the
  // failed attempt has not closed the dialog.
  expect([gateway.requests(`DELETE ${SHARE}`).length, view.emitted('close')]).toEqual([1, undefined])

  await press('撤销链接')
  await expect.poll(() => view.emitted('close')).toHaveLength(1)
  expect(gateway.research.shareTokenOf(runId)).toBeUndefined()
})
