import type { Page } from 'playwright-core'

/** Types into the focused field as a Chinese input method does. The word stays under composition until it is ended. */
export async function openInputMethod(page: Page) {
  const device = await page.context().newCDPSession(page)
  const enter = { key: 'Enter', code: 'Enter' }

  return {
    /** Letter by letter, behind those of the word that are there already. */
    async compose(letters: string, begun = '') {
      for (let end = begun.length + 1; end <= letters.length; end++) {
        const text = letters.slice(0, end)
        await device.send('Input.imeSetComposition', { text, selectionStart: end, selectionEnd: end })
      }
    },
    /** The send key of some on-screen keyboards. */
    breakLine: () => device.send('Input.dispatchKeyEvent', { type: 'char', text: '\r' }),
    /** The browser gives the key a code of its own while it belongs to the input method. */
    async endWithEnter(text: string) {
      await device.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...enter, windowsVirtualKeyCode: 229 })
      await device.send('Input.insertText', { text })
      await device.send('Input.dispatchKeyEvent', { type: 'keyUp', ...enter, windowsVirtualKeyCode: 13 })
    },
  }
}
