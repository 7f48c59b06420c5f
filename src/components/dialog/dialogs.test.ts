// @vitest-environment jsdom
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, describe, expect, it } from 'vitest'
import { nextTick } from 'vue'
import { platform } from '@test/support/fakePlatform'
import AppDialogHost from './AppDialogHost.vue'
import {
  confirmDialog,
  hideProgressDialog,
  promptDialog,
  resolveDialog,
  showProgressDialog,
  useDialogState,
} from './dialogs'
import { promptHeight } from './promptHeight'

// The tests share one dialog state, and a host left mounted would keep the later tests from
// reaching the system modal.
enableAutoUnmount(afterEach)
const dialog = useDialogState()

describe('with a host', () => {
  it.each([
    ['.dialog__confirm', true],
    ['.dialog__cancel', false],
  ])('a tap on %s answers %s, one on the scrim nothing', async (button, expected) => {
    const host = mount(AppDialogHost)
    const answer = confirmDialog({ title: '删除对话' })
    await nextTick()
    // Had the scrim settled the question, the confirm case would not get its true from the button
    // tapped next.
    await host.get('.dialog__scrim').trigger('tap')
    await host.get(button).trigger('tap')
    expect(await answer).toBe(expected)
    expect(host.text()).toBe('')
  })

  it('offers no cancel button for a note', async () => {
    const host = mount(AppDialogHost)
    void confirmDialog({ title: '说明', cancellable: false })
    await nextTick()
    expect(host.findAll('.dialog__button').map(button => button.text())).toEqual(['确定'])
  })

  // The text is trimmed, and blanks alone count as no answer. A cancelled prompt gives null
  // whatever was typed.
  it.each([
    [true, '  动量  ', '动量'],
    [true, '   ', null],
    [false, '动量', null],
  ])('a prompt confirmed %s with "%s" answers %s', async (confirmed, text, expected) => {
    mount(AppDialogHost)
    const answer = promptDialog({ title: '重命名' })
    resolveDialog(confirmed, text)
    expect(await answer).toBe(expected)
  })

  it('cancels a waiting question for a newer request', async () => {
    mount(AppDialogHost)
    const first = confirmDialog({ title: '一' })
    const second = promptDialog({ title: '二' })
    // Each kind of question has its own answer for being cancelled: false for a confirmation, null
    // for a prompt.
    expect(await first).toBe(false)
    expect(dialog.value).toMatchObject({ visible: true, title: '二' })

    showProgressDialog()
    expect(await second).toBeNull()
    // A progress message has no answer to give, so this must leave it on show.
    resolveDialog(true)
    expect(dialog.value).toMatchObject({ visible: true, mode: 'progress', progressText: '正在下载中...' })
    hideProgressDialog()
    expect(dialog.value.visible).toBe(false)
  })

  it('keeps a question that replaced the progress message when the progress ends', () => {
    mount(AppDialogHost)
    showProgressDialog()
    void confirmDialog({ title: '关闭标签页' })
    // Ends progress only; the question that took its place still waits for the user.
    hideProgressDialog()
    expect(dialog.value).toMatchObject({ visible: true, mode: 'confirm' })
  })

  it('leaves nothing waiting when the last host goes away', async () => {
    const hosts = [mount(AppDialogHost), mount(AppDialogHost)]
    const answer = confirmDialog({ title: '退出登录' })
    // One host remains to show the question, so it goes on waiting. Only when the second goes is
    // it answered with false, as nobody could tap a button any more.
    hosts[0].unmount()
    expect(dialog.value.visible).toBe(true)
    hosts[1].unmount()
    expect(await answer).toBe(false)
    // A host that comes later must not bring the old question back.
    expect(mount(AppDialogHost).text()).toBe('')
  })
})

describe('without a host', () => {
  it('asks through the system modal', async () => {
    // Confirms at once, with blanks around the text. The same reply serves both questions below.
    platform.uni.showModal.mockImplementation(options => options.success?.({ confirm: true, content: ' 动量 ' }))
    expect(await confirmDialog({ title: '删除', danger: true })).toBe(true)
    expect(platform.uni.showModal).toHaveBeenCalledWith(expect.objectContaining({ confirmColor: '#D84A5F' }))
    // The modal's text comes back as it is, blanks included, unlike the text of a prompt in the
    // host.
    expect(await promptDialog({ title: '重命名' })).toBe(' 动量 ')
    expect(dialog.value.visible).toBe(false)
  })

  it.each([
    ['ends', hideProgressDialog, false],
    ['goes on in the dialog', () => showProgressDialog('50%'), true],
  ])('takes the loading indicator away when the progress %s after a host came', (_, next, isDialogShown) => {
    showProgressDialog()
    expect(platform.uni.showLoading).toHaveBeenCalledOnce()
    // The host arrives while the system's indicator is still showing. Whoever ends or continues
    // the progress has to remove that indicator, although a host is now there to draw the dialog.
    mount(AppDialogHost)
    next()
    expect(platform.uni.hideLoading).toHaveBeenCalledOnce()
    expect(dialog.value.visible).toBe(isDialogShown)
  })
})

// One line takes 40 px and a second adds 20. Seventeen of these characters fit on a line, the
// eighteenth wraps, and a line break counts as well. Empty text still gets the height of one line.
it.each([
  ['', 40],
  ['字'.repeat(17), 40],
  ['字'.repeat(18), 60],
  ['一\n二', 60],
])('gives the prompt "%s" %i px', (text, height) => {
  expect(promptHeight(text)).toBe(height)
})
