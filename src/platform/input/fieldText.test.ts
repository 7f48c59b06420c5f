// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { showFieldText } from './fieldText'

function focusField(value: string) {
  const field = document.body.appendChild(document.createElement('textarea'))
  const told: string[] = []
  field.addEventListener('input', () => told.push(field.value))
  field.value = value
  field.focus()
  const select = (text: string) =>
    field.setSelectionRange(field.value.indexOf(text), field.value.indexOf(text) + text.length)
  const selected = () => field.value.slice(field.selectionStart, field.selectionEnd)
  return { field, told, select, selected }
}

it('keeps the selection on its text', () => {
  const { field, select, selected } = focusField('a\nb\nc')
  select('b\n')
  showFieldText(field, 'new\na\nb\nC\nd')
  expect([field.value, selected()]).toEqual(['new\na\nb\nC\nd', 'b\n'])
})

it.each([
  ['你好', '# agent\na 你好\nB'],
  ['nihao', '# agent\na nihao\nB'],
  ['', '# agent\na \nB'],
])('waits for a word that is being composed, and keeps it: "%s"', (word, expected) => {
  const { field, told, select } = focusField('a ni\nb')
  select('ni')
  field.dispatchEvent(new CompositionEvent('compositionstart', { bubbles: true }))
  showFieldText(field, '# agent\na ni\nB')
  field.setRangeText(word, 2, 4, 'end')
  field.dispatchEvent(new InputEvent('input', { bubbles: true }))
  expect([field.value, told]).toEqual([`a ${word}\nb`, []])

  field.dispatchEvent(new CompositionEvent('compositionend', { bubbles: true }))
  expect([field.value, told]).toEqual([expected, [expected]])
  expect(field.value.slice(0, field.selectionEnd)).toBe(`# agent\na ${word}`)
})
