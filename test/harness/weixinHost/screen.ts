import { setTimeout as sleep } from 'node:timers/promises'
import { dispatchEvent, type EngineElement } from './engine'

/** A CSS selector (built-in tags are called "wx-view", "wx-input" …) or an element that was found before. */
type Target = string | Element

const WAIT_MS = 30_000
/** Long enough for a handler to run and for its changes to be drawn. */
const SETTLE_MS = 30

/** Reading and touching the page on top. Whatever needs an element waits for it. */
export function createScreen(currentPage: () => HTMLElement | undefined, errors: string[]) {
  const text = () => currentPage()?.textContent ?? ''
  const findAll = (selector: string) => [...(currentPage()?.querySelectorAll(selector) ?? [])]

  async function waitFor<T>(what: string, look: () => T | undefined | false): Promise<T> {
    const deadline = Date.now() + WAIT_MS
    while (Date.now() < deadline && errors.length === 0) {
      const found = look()
      if (found) return found
      await sleep(10)
    }
    throw new Error(`Waited in vain for ${what}. The page shows: ${text()}\n${errors.join('\n')}`)
  }

  const find = (selector: string) => waitFor(selector, () => findAll(selector)[0])
  const resolve = async (target: Target) => (typeof target === 'string' ? find(target) : target)

  /** The innermost element with exactly this text; of several, the last, for overlays come last. */
  function findByText(wanted: string) {
    return waitFor(`"${wanted}"`, () => findAll('*').findLast(element => element.textContent?.trim() === wanted))
  }

  /** What the template gives an element, such as "value", "placeholder" or "aria-label". */
  function attribute(element: Element, name: string) {
    // The template compiler writes most names in camel case.
    const names = [name, name.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase())]
    return (element as EngineElement).__wxElement._vt?.attrs.find(attr => names.includes(attr.name))?.value
  }

  function findByAttribute(name: string, value: string) {
    return waitFor(`${name}="${value}"`, () => findAll('*').findLast(element => attribute(element, name) === value))
  }

  const findByLabel = (label: string) => findByAttribute('aria-label', label)

  async function fire(target: Target, type: string, detail: object = {}, touches: object[] = [], timeStamp?: number) {
    dispatchEvent(await resolve(target), type, detail, touches, timeStamp)
    await sleep(SETTLE_MS)
  }

  return {
    text,
    findAll,
    find,
    findByAttribute,
    findByLabel,
    attribute,
    waitFor,
    fire,
    waitForText: (wanted: string) => waitFor(`"${wanted}"`, () => text().includes(wanted)),
    tap: (target: Target) => fire(target, 'tap'),
    tapText: async (wanted: string) => fire(await findByText(wanted), 'tap'),
    tapLabel: async (label: string) => fire(await findByLabel(label), 'tap'),
    type: (target: Target, value: string) => fire(target, 'input', { value, cursor: value.length }),
  }
}
