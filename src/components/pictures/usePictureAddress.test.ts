// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { defineComponent, h } from 'vue'
import { createWeixinFiles } from '@test/harness/weixinHost/files'
import { usePlatform } from '@test/support/fakePlatform'
import { usePictureAddress } from './usePictureAddress'

const Picture = defineComponent({
  props: { source: { type: String, required: true } },
  setup(props) {
    // Passed as a getter, so that the watcher inside notices when the prop changes.
    const address = usePictureAddress(() => props.source)
    return () => h('img', { src: address.value })
  },
})

it('shows a large picture in the mini-program from a file, for as long as it is shown', async () => {
  usePlatform('weixin')
  const { disk, wx } = createWeixinFiles()
  Object.assign(globalThis, { wx })
  // A leftover under another name. The disk must hold nothing but the new file later on, so
  // writing a picture has to clear this one away.
  disk.set('wxfile://usr/shown-picture-9.png', Buffer.from('of an earlier launch'))
  const bytes = Buffer.alloc(200_000, 'picture')

  const small = 'data:image/png;base64,AAAA'
  const picture = mount(Picture, { props: { source: small } })
  const address = () => picture.get('img').attributes('src')
  expect(address()).toBe(small)

  // The address is empty while the file is being written, hence the polling.
  await picture.setProps({ source: `data:image/png;base64,${bytes.toString('base64')}` })
  await expect.poll(address).toMatch(/^wxfile:.*\.png$/)
  expect([...disk]).toEqual([[address(), bytes]])

  picture.unmount()
  // Unmounting stops the watcher, whose cleanup removes the file once the write has settled.
  await expect.poll(() => disk.size).toBe(0)
})
