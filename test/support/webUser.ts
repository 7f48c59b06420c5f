/** What a user does on the web page, whatever the section: controls are found by their accessible names. */
import { readFileSync } from 'node:fs'
import type { Locator, Page } from 'playwright-core'
import { readingTime } from './readingTime'

type Name = string | RegExp
type PickedFiles = Parameters<Locator['setInputFiles']>[0]

export function userOf(page: Page) {
  const button = (name: Name) => page.getByRole('button', { name, exact: true })
  const field = (name: Name) => page.getByRole('textbox', { name, exact: true })
  const heading = (name: Name) => page.getByRole('heading', { name, exact: true })
  const pressBack = () => page.evaluate(() => history.back())
  const press = (name: Name) => button(name).first().click()

  async function choose(select: string, option: Name) {
    await page.getByRole('combobox', { name: select }).click()
    await page.getByRole('option', { name: option, exact: true }).first().click()
    // The option lay over what may be pressed next.
    await readingTime()
  }

  async function pick(buttonName: string, files: PickedFiles) {
    const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(buttonName).click()])
    await chooser.setFiles(files)
  }

  async function download(buttonName: string) {
    const [file] = await Promise.all([page.waitForEvent('download'), button(buttonName).click()])
    return { name: file.suggestedFilename(), bytes: readFileSync(await file.path()) }
  }

  /** From the profile. */
  async function signOut() {
    await press('退出登录')
    await page.getByRole('alertdialog').or(page.getByRole('dialog')).getByRole('button', { name: '退出登录' }).click()
  }

  /** As when the user goes to another tab of the browser, or comes back. */
  function setVisibility(state: DocumentVisibilityState) {
    return page.evaluate(value => {
      Object.defineProperty(document, 'visibilityState', { value, configurable: true })
      Object.defineProperty(document, 'hidden', { value: value === 'hidden', configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, state)
  }

  return { button, field, heading, press, pressBack, choose, pick, download, signOut, setVisibility }
}
