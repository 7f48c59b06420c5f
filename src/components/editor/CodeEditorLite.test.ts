// @vitest-environment jsdom
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { platform, usePlatform } from '@test/support/fakePlatform'
import { firePage } from '@test/support/pageHooks'
import * as clipboard from '@/platform/input/clipboard'
import CodeEditorLite from './CodeEditorLite.vue'
import type { CodeEditorProps } from './editorProps'
import CodeBlock from './view/CodeBlock.vue'
import CodeView from './view/CodeView.vue'

/**
 * Moves the fake clock and lets waiting promises settle, so that pass(0) is enough for whatever is
 * due now.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/**
 * Plays the parent that CodeEditorProps asks for: `echo` writes each update back at once and
 * unaltered. Without it the editor would see a foreign value, and its history would end.
 */
function showEditor(props: CodeEditorProps) {
  const echo = (modelValue: string): unknown => editor.setProps({ modelValue })
  const editor = mount(CodeEditorLite, {
    props: { ...props, 'onUpdate:modelValue': echo },
    global: { plugins: [createPinia()] },
  })
  // Takes the field's whole text after the keystroke, not just the added characters; `pauseMs` is
  // the wait that follows it.
  async function type(value: string, pauseMs = 0) {
    editor.get('textarea').element.dispatchEvent(new CustomEvent('input', { detail: { value } }))
    await pass(pauseMs)
  }
  // Answers with the prop, not with what is drawn, so a step counts only once it was emitted and
  // written back.
  async function travel(direction: 'undo' | 'redo') {
    editor.vm[direction]()
    await pass(0)
    return editor.props('modelValue')
  }
  return { editor, type, travel, shown: () => editor.getComponent(CodeView).props('text') }
}

enableAutoUnmount(afterEach)
// The returned function is the cleanup that Vitest runs after each test, so no fake clock outlives
// its test.
beforeEach(() => {
  vi.useFakeTimers()
  return () => void vi.useRealTimers()
})

describe('the history', () => {
  it('has one step for each burst of typing, and ends with a text from elsewhere', async () => {
    const { editor, type, travel } = showEditor({ modelValue: '', searchable: true })
    // The pauses of 500 ms stay within the 600 ms of a burst, so these three edits are one step.
    // The 1,000 ms before "abcd" begin a second: undo gives "abc", then the empty text, and redo
    // "abc" again.
    await type('a', 500)
    await type('ab', 500)
    await type('abc', 1_000)
    await type('abcd')
    expect([await travel('undo'), await travel('undo'), await travel('redo')]).toEqual(['abc', '', 'abc'])

    // The editor did not emit this value, so it counts as a new document: neither direction may
    // bring back a text of the old one.
    await editor.setProps({ modelValue: '另一份' })
    expect([await travel('undo'), await travel('redo')]).toEqual(['另一份', '另一份'])
  })

  it.each([{ searchable: false }, { disabled: true }, { readonly: true }])('does nothing with %j', async props => {
    const { editor, type, travel } = showEditor({ modelValue: '', searchable: props.searchable ?? true })
    await type('a')
    // Set only after the typing, so that a disabled or readonly editor does have a step that it
    // must refuse to undo.
    await editor.setProps(props)
    expect(await travel('undo')).toBe('a')
  })
})

it('hands nothing new to the blocks that a keystroke leaves alone', async () => {
  const code = Array.from({ length: 200 }, (_, line) => `x = ${line}`).join('\n')
  const errors = () => [{ line: 2, message: '语法错误' }]
  const { editor, type } = showEditor({ modelValue: code, errors: errors() })
  const handedToFirst = () => editor.getComponent(CodeBlock).vm.$.vnode.props!
  const before = handedToFirst()

  await type(`${code}1`)
  await editor.setProps({ errors: errors() })
  const after = handedToFirst()
  // Compares by identity, since a new object with the same content would still be handed on as a
  // change. Listeners are left out.
  expect(Object.keys(after).filter(name => !name.startsWith('on') && after[name] !== before[name])).toEqual([])
})

describe('a file with CRLF, a quoted line feed and a byte order mark', () => {
  // Has all three line ends, CRLF, LF and a lone CR, so that putting one kind everywhere would
  // fail.
  const file = '\uFEFFa,b\r\n"x\ny",50%\r100%\n'
  const asShown = 'a,b\n"x\ny",50%\n100%\n'

  // Each row gives the edit, the text as typed and the text to be saved. The new line gets CRLF,
  // like the file's first. In the last row the CR after 50% comes to touch the LF after 100%; as
  // they stand they would read as one line end, so the LF is saved as CRLF.
  it.each([
    ['nothing', asShown, file],
    ['typing at its very start', `c${asShown}`, file.replace('a', 'ca')],
    ['a new line', `${asShown}1,2\n`, `${file}1,2\r\n`],
    ['replacing in several lines', asShown.replace(/a|0/g, '9'), file.replace(/a|0/g, '9')],
    ['deleting a line', asShown.replace('a,b\n', ''), file.replace('a,b\r\n', '')],
    ['deleting all between two line ends', asShown.replace('100%', ''), file.replace('100%\n', '\r\n')],
  ])('keeps the bytes that the user leaves alone: %s', async (_, typed, saved) => {
    const { editor, type, shown } = showEditor({ modelValue: file })
    await type(typed)
    expect([editor.props('modelValue'), shown()]).toEqual([saved, typed])
  })

  it('gets them back with an undo', async () => {
    const { type, travel } = showEditor({ modelValue: file, searchable: true })
    // An emptied text holds no line ends to restore from, so the undo has to bring back the file
    // itself, with its mark.
    await type('')
    expect(await travel('undo')).toBe(file)
  })
})

describe('a long text in the mini-program', () => {
  beforeEach(() => usePlatform('weixin'))

  it.each([
    ['fits the field', 250_000, true],
    ['would come up empty in the field', 350_000, false],
  ])('that %s can be edited: %3$s', async (_, length, isEditable) => {
    const { editor } = showEditor({ modelValue: `a\n${'价'.repeat(length)}` })
    // Taps the first row, the short "a": what decides is the length of the whole text, not that of
    // the tapped line.
    await editor.get('.code-row__code').trigger('tap')
    expect([editor.find('textarea').exists(), platform.toasts]).toEqual([
      isEditable,
      isEditable ? [] : ['内容过长，在小程序中只能查看'],
    ])
  })

  it('shows the beginning of a line that no update could hold', () => {
    const { editor } = showEditor({ modelValue: '价'.repeat(1_000_000) })
    // Of the million characters 80,000 are drawn, followed by a note that the content is too long.
    expect(editor.get('.code-row__code').text()).toMatch(/^价{80000}…（内容过长/)
  })
})

it('tells whether copying worked', async () => {
  // The first copy fails and the second works. `[[]]` stands for a single event without arguments,
  // so a failed copy must not emit one.
  vi.spyOn(clipboard, 'copyText').mockResolvedValueOnce(false).mockResolvedValueOnce(true)
  const { editor } = showEditor({ modelValue: 'a' })
  for (let tap = 0; tap < 2; tap++) await editor.get('[aria-label="复制代码"]').trigger('tap')
  await pass(0)
  expect([platform.toasts, editor.emitted('copy')]).toEqual([['复制失败', '已复制'], [[]]])
})

describe('a streaming text', () => {
  it.each([
    [1_000, false, 50],
    [10, false, 2],
    [10, true, 10],
  ])('of %i characters (replay: %s) begins with %i', async (length, replay, first) => {
    const { shown } = showEditor({ modelValue: 'x'.repeat(length), streaming: true, replay })
    await pass(0)
    expect(shown()).toHaveLength(first)
    await pass(10_000)
    // No timer may be left once the whole text is shown, or a finished stream would go on waking
    // the page.
    expect([shown().length, vi.getTimerCount()]).toEqual([length, 0])
  })

  it('rests on a hidden page, ignores an empty value, and shows a replaced or finished text at once', async () => {
    const { editor, shown } = showEditor({ modelValue: '0123456789', streaming: true })
    // After 90 ms six of the ten characters are out. The 900 ms on the hidden page add none, and
    // no time passes between its return and the check.
    await pass(90)
    firePage('hide')
    await pass(900)
    firePage('show')
    await editor.setProps({ modelValue: '' })
    expect(shown()).toBe('012345')

    // Does not continue the earlier text, so there is nothing to reveal bit by bit. The next value
    // does continue it, and is shown whole only because streaming ends.
    await editor.setProps({ modelValue: '换了一段' })
    expect(shown()).toBe('换了一段')
    await editor.setProps({ modelValue: '换了一段，很长的后文' })
    await editor.setProps({ streaming: false })
    expect(shown()).toBe('换了一段，很长的后文')
  })

  it('is followed until the user touches it', async () => {
    const { editor } = showEditor({ modelValue: 'x', streaming: true, followLatestLine: true })
    const scroller = editor.get('scroll-view')
    // The text stays "x" throughout, so a scroll-top that changes within 300 ms is the sign of
    // following.
    async function isFollowed() {
      const before = scroller.attributes('scroll-top')
      await pass(300)
      return scroller.attributes('scroll-top') !== before
    }
    await pass(0)
    expect(await isFollowed()).toBe(true)
    await scroller.trigger('touchstart')
    expect(await isFollowed()).toBe(false)
    // Reaching the bottom again takes up the following that the touch had ended.
    scroller.element.dispatchEvent(new CustomEvent('scrolltolower', { detail: { direction: 'bottom' } }))
    expect(await isFollowed()).toBe(true)
  })
})
