/** The script time of one keystroke in the code editor, in a long source beside a short one. */
import { openWebKit } from '../../test/harness/web'
import { sampleCode } from '../../test/kit/sampleCode'
import { compareInTurn, report } from './measure'

const HALF_FRAME_MS = 8
const KEYSTROKES = 'value = close.mean()\n'

const app = await openWebKit({ viewport: 'desktop' })
const area = app.page.locator('.editor-source textarea')

// An input event passes the window first and last; between the two lie our listener and the render that follows it.
await app.page.evaluate(`
  addEventListener('input', () => (window.scriptMs -= performance.now()), true)
  addEventListener('input', () => (window.scriptMs += performance.now()))
`)

async function keystrokeMs(lineCount: number): Promise<number> {
  await area.evaluate((element: HTMLTextAreaElement, text) => {
    element.value = text
    element.dispatchEvent(new Event('input'))
    element.focus()
  }, sampleCode(lineCount))
  await app.page.keyboard.press('Control+Home')
  await app.page.keyboard.type('\n', { delay: 100 })
  await app.page.evaluate('window.scriptMs = 0')
  await app.page.keyboard.type(KEYSTROKES)
  return (await app.page.evaluate<number>('window.scriptMs')) / KEYSTROKES.length
}

try {
  const [short, long] = await compareInTurn([() => keystrokeMs(30), () => keystrokeMs(3_000)], 3)
  report('A keystroke in 30 lines, against half a frame', short, HALF_FRAME_MS, 1)
  report('A keystroke in 3,000 lines, against half a frame', long, HALF_FRAME_MS, 1)
} finally {
  await app.close()
}
