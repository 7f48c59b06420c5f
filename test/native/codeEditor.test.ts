import { expect, it } from 'vitest'
import { KIT_ROUTE } from '@test/harness/builds'
import { openNative } from '@test/harness/native'

it('edits the line that is tapped, and colours it afterwards', async () => {
  const app = await openNative({ build: 'native-kit', route: KIT_ROUTE, signedIn: true })
  const view = await app.waitForRoute(KIT_ROUTE)
  const editor = view.locator('.editor-source')
  const secondLine = editor.locator('.code-row__code').nth(1)
  expect(await editor.locator('.token--string').textContent()).toBe("'没有数据\\n'")

  await secondLine.tap({ position: { x: 40, y: 10 } })
  await editor.locator('textarea:focus').waitFor()
  await app.page.keyboard.type('x = 42')
  await editor.locator('textarea').blur()
  await expect.poll(() => secondLine.locator('.token--number').allTextContents()).toEqual(['42'])
})
