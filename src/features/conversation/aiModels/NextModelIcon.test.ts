// @vitest-environment jsdom
import { existsSync } from 'node:fs'
import { mount } from '@vue/test-utils'
import { computed } from 'vue'
import { expect, it, vi } from 'vitest'
import NextModelIcon from './NextModelIcon.vue'
import { ModelVendors, resolveModelVendor } from './modelVendors'

/**
 * vi.mock is moved above the imports, so the state its factory uses has to be hoisted as well.
 */
const shown = vi.hoisted(() => ({ theme: 'light' }))
vi.mock('@/components/colors/useColorTheme', () => ({ useColorTheme: () => computed(() => shown.theme) }))

// In the first row the id says doubao and the name DeepSeek; both match, and the earlier table row
// wins. The second is found by its name, in spite of the capitals.
it.each([
  ['doubao-1', 'DeepSeek', '字节跳动'],
  ['m1', 'ChatGLM-6B', '智谱 AI'],
  ['m2', '自研', '未知厂商'],
])('%s %s is from %s', (id, name, company) => {
  expect(resolveModelVendor({ id, name }).company).toBe(company)
})

it.each([
  ['kimi', 'light', 'kimi.svg', false],
  ['kimi', 'dark', 'kimi-dark.svg', false],
  ['gpt', 'light', 'openai.svg', false],
  ['gpt', 'dark', 'openai.svg', true],
])('draws %s on %s', (id, theme, file, isInverted) => {
  // `shown` is a plain object and not reactive, so the theme must be set before mounting.
  shown.theme = theme
  const icon = mount(NextModelIcon, { props: { model: { id, name: '' } } })
  expect(icon.attributes('src')).toBe(`/static/model-icons/${file}`)
  expect(icon.classes('model-icon--inverted')).toBe(isInverted)
})

// The letter is taken after leading blanks and put in upper case.
it.each([
  [' mistral', 'M'],
  ['', '?'],
])('draws the unknown model %j as %s', (name, letter) => {
  expect(mount(NextModelIcon, { props: { model: { id: 'x', name } } }).text()).toBe(letter)
})

it('ships every mark', () => {
  // A vendor without a dark mark has its normal one checked twice, which does no harm.
  const marks = ModelVendors.flatMap(({ icon, darkIcon }) => [icon, darkIcon ?? icon])
  expect(marks.filter(mark => !existsSync(`src/static${mark}`))).toEqual([])
})
