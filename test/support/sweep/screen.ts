/** A mounted page as its user meets it: texts, and controls by their names. */
import type { DOMWrapper, VueWrapper } from '@vue/test-utils'
import { nextTick } from 'vue'
import { isDisabled } from '../controls'
import { platform } from '../fakePlatform'
import { until } from '../nextStore'

type Name = string | RegExp
type Control = DOMWrapper<Element>

const BUTTONS = '.app-button, [role=button], [role=menuitem], [role=tab], [role=option], [role=switch], [role=treeitem]'
const HIDDEN = '[style*="display: none"]'
export const PATIENCE_MS = 20_000

const fits = (text: string | null | undefined, name: Name) =>
  typeof name === 'string' ? text?.trim() === name : name.test(text ?? '')

function shownText(node: Node): string {
  if (node.nodeType === Node.TEXT_NODE) return node.textContent ?? ''
  if ((node as HTMLElement).style?.display === 'none') return ''
  return Array.from(node.childNodes, shownText).join('')
}

export function screenOf(page: VueWrapper, callsUnderWay: () => number) {
  const all = (selector: string) => page.findAll(selector).filter(one => !one.element.closest(HIDDEN))
  const text = () => shownText(document.body)

  /** The last one of that name that can be used: dialogs and menus stand at the end of the page. */
  function usable(selector: string, name: Name): Control | undefined {
    const namesOf = (one: Control) => [one.attributes('aria-label'), one.attributes('placeholder'), one.text()]
    const isOn = (one: Control) => !isDisabled(one) && one.attributes('disabled') === undefined
    return all(selector)
      .filter(one => isOn(one) && namesOf(one).some(candidate => fits(candidate, name)))
      .pop()
  }

  async function control(selector: string, name: Name): Promise<Control> {
    await until(() => usable(selector, name), PATIENCE_MS).catch(() => {
      const names = all(selector).map(one => one.attributes('aria-label') ?? one.text().slice(0, 16))
      throw new Error(`Nothing usable is named ${name}. There are: ${names.join(' | ')}\nShown: ${text()}`)
    })
    return usable(selector, name)!
  }

  return {
    page,
    all,
    text,
    shows: (wanted: Name) => (typeof wanted === 'string' ? text().includes(wanted) : wanted.test(text())),
    has: (name: Name) => usable(BUTTONS, name) !== undefined,
    /** The texts of all fields. Asked of the components: outside the web the element is not told of its own typing. */
    typed: () =>
      ['AppTextField', 'MessageField', 'CodeEditorLite']
        .flatMap(name => page.findAllComponents({ name }))
        .map(field => field.props('modelValue') as string),
    /** Error lines and toasts. */
    messages: () => [...all('[role=alert], .error-line').map(line => line.text()), ...platform.toasts],

    async press(name: Name, selector = BUTTONS) {
      await (await control(selector, name)).trigger('tap')
    },

    async type(name: Name, value: string) {
      const field = await control('input, textarea', name)
      await field.trigger('input', { detail: { value, cursor: value.length } })
    },

    /** Waits until no call is under way and none follows from the last reply. */
    async settle() {
      do {
        await until(() => callsUnderWay() === 0, PATIENCE_MS)
        await new Promise(resolve => setTimeout(resolve))
        await nextTick()
      } while (callsUnderWay() > 0)
    },
  }
}

export type Screen = ReturnType<typeof screenOf>
