// @vitest-environment jsdom
// The form for the mini-program and the native app. The web form is tried in a browser: test/web/kit.test.ts.
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { describe, expect, it } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { usePlatform } from '@test/support/fakePlatform'
import { useThemeStore } from '@/stores/theme'
import AppTextField from './AppTextField.vue'
import { INPUT_LAG_MS } from './useHandedText'

/**
 * Mounts the field under an owner that stores what `keep` makes of each text and empties itself on
 * a confirm, as a chat box would.
 */
function mountField({ initial = '', keep = (text: string) => text, maxlength = 140 } = {}) {
  const model = ref(initial)
  const confirmed: string[] = []
  const owner = defineComponent(
    () => () =>
      h(AppTextField, {
        modelValue: model.value,
        maxlength,
        'onUpdate:modelValue': text => (model.value = keep(text)),
        onConfirmed(text) {
          confirmed.push(text)
          model.value = ''
        },
      }),
  )
  const input = mount(owner, { global: { plugins: [createPinia()] } }).get('input').element

  /** Every text that is handed to the platform's field, in order. Like the platform, it counts changes only. */
  const handed = [initial]
  // Defined after mounting, so the first text is not caught by the setter and is put into the list
  // by hand.
  Object.defineProperty(input, 'value', {
    get: () => handed[handed.length - 1],
    set: (text: string) => handed.push(text),
  })

  async function tell(type: string, value: string) {
    input.dispatchEvent(new CustomEvent(type, { detail: { value } }))
    // Write-backs wait for the next tick, some for two in a row; without this the checks would run
    // before them.
    await flushPromises()
  }
  return { model, confirmed, handed, input, tell }
}

describe('AppTextField outside the web', () => {
  it('does not echo keystrokes, which would undo faster ones', async () => {
    const { model, handed, tell } = mountField()
    await tell('input', 'h')
    await tell('input', 'he')
    expect(model.value).toBe('he')
    // The owner kept just what was typed, so there is nothing to write back.
    expect(handed).toEqual([''])
  })

  it('writes back what its owner kept, also when that did not change', async () => {
    const { handed, tell } = mountField({ initial: '12', keep: text => text.replace(/\D/g, '') })
    await tell('input', '12a')
    // The owner's "12" equals what was handed over last. The typed "12a" is therefore handed over
    // first, so that the second "12" counts as a change.
    expect(handed).toEqual(['12', '12a', '12'])
  })

  it('writes nothing back into a word that an input method is composing', async () => {
    const { handed, tell } = mountField({ initial: '12', keep: text => text.replace(/\D/g, '') })
    await tell('compositionstart', '')
    await tell('input', '12y')
    expect(handed).toEqual(['12'])
    // The end of the word releases the write-back that was held until now.
    await tell('compositionend', 'y')
    expect(handed).toEqual(['12', '12y', '12'])
  })

  it('confirms the whole text while input events lag, and stays empty afterwards', async () => {
    const { model, confirmed, handed, tell } = mountField()
    await tell('input', 'h')
    await tell('confirm', 'hello')
    // The same text as the confirm's, within the lag: it is taken for the late last key and not
    // reported to the owner.
    await tell('input', 'hello')
    // The empty text is both held and handed over by now, so the blur's text counts as stale.
    await tell('blur', 'hello')
    expect(confirmed).toEqual(['hello'])
    expect(model.value).toBe('')
    // Written once more, as the field drops with its last key what it was handed a moment ago.
    expect(handed).toEqual(['', 'hello', '', 'hello', ''])
  })

  it('stays empty when a busy phone tells of the last key long after the confirm', async () => {
    usePlatform('android')
    const { model, input, tell } = mountField()
    // Created before the confirm but sent after it, so its time stamp is the older one. The short
    // wait keeps the two stamps apart.
    const lastKey = new CustomEvent('input', { detail: { value: 'hello' } })
    await new Promise(resolve => setTimeout(resolve, 5))
    await tell('confirm', 'hello')
    // Outlasts the lag, which leaves the time stamps as the only sign that the key is late.
    await new Promise(resolve => setTimeout(resolve, INPUT_LAG_MS + 10))
    input.dispatchEvent(lastKey)
    await flushPromises()
    expect(model.value).toBe('')
  })

  it('keeps a key that is told after the blur, also right after a write-back', async () => {
    const { model, tell } = mountField({ initial: '12', keep: text => text.replace(/\D/g, '') })
    await tell('input', '12a')
    // Ignored, since the write-back of "12" has just been handed over. It is not noted as told
    // either, so the same text in the next input event is accepted as a new key.
    await tell('blur', '123')
    await tell('input', '123')
    expect(model.value).toBe('123')
  })

  it('does not let the platform cut a value that is over the limit, also while it is edited', async () => {
    const { input, tell } = mountField({ initial: 'x'.repeat(75), maxlength: 60 })
    // The longer of the limit and the value applies. It stays at 75 when a character is deleted,
    // instead of following the text down.
    expect(input.getAttribute('maxlength')).toBe('75')
    await tell('input', 'x'.repeat(74))
    expect(input.getAttribute('maxlength')).toBe('75')
  })

  it.each([
    [undefined, 'color: #a8a8a8'],
    ['light', 'color: #5f5f5f'],
  ] as const)('in the dark mini-program, with the theme %s, gives its placeholder the %s', (theme, style) => {
    // Elsewhere the style names a CSS variable, so fixed colours can be expected on this platform
    // only. The field's own theme comes before the app's.
    usePlatform('weixin')
    const pinia = createPinia()
    useThemeStore(pinia).setPreference('dark')
    const field = mount(AppTextField, { props: { theme }, global: { plugins: [pinia] } })
    expect(field.get('input').attributes('placeholder-style')).toBe(style)
  })
})
