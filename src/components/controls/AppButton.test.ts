// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { notePress } from '@/components/gestures/strayPress'
import AppButton from './AppButton.vue'

it('takes the first press after it was disabled, though the user has pressed it all the while', async () => {
  const button = mount(AppButton, { props: { disabled: true } })
  const press = () => {
    notePress({ x: 0, y: 0, at: new Event('touchstart').timeStamp })
    return button.trigger('tap', { detail: { x: 0, y: 0 } })
  }
  // Must leave no trace: it may neither be emitted nor cause the second press, at the same spot,
  // to be dropped. The single event expected below covers both.
  await press()
  await button.setProps({ disabled: false })
  await press()
  expect(button.emitted('press')).toHaveLength(1)
})
