/*
 * Runs the code editor on 3,000 lines and checks that scrolling, typing, leaving the field and
 * undoing work without sending the whole text to the view.
 */
import { expect, it } from 'vitest'
import { openWeixinKit } from '@test/harness/weixin'
import { sampleCode } from '@test/kit/sampleCode'

it('shows, scrolls and edits 3,000 lines in small updates', async () => {
  const mp = await openWeixinKit()
  const numbers = () => mp.findAll('.editor-source .code-row__number').map(number => number.textContent)
  await mp.tapText('载入长代码')
  await mp.waitForText('calculate_299')
  await mp.fire('.editor-source .code-view__scroller', 'scroll', { scrollTop: 40_000 })
  await mp.waitFor('line 2001', () => numbers().includes('2001'))
  // Only rows near the scroll position may exist, not all 3,000.
  expect(numbers().length).toBeLessThan(300)

  await mp.tap('.editor-source .code-row__code')
  const area = await mp.find('.editor-source wx-textarea')
  expect(Math.max(...mp.updateBytes)).toBeLessThan(256 * 1024)

  mp.updateBytes.length = 0
  await mp.type(area, `${sampleCode(3_000)}x = 1`)
  await mp.waitForText('末行：x = 1')
  // With no starting value, reduce throws on an empty array, so an edit that sent nothing fails
  // too.
  expect(mp.updateBytes.reduce((sum, bytes) => sum + bytes)).toBeLessThan(8 * 1024)

  // The blur carries a last character that no input event has told.
  await mp.fire(area, 'blur', { value: `${sampleCode(3_000)}x = 12` })
  await mp.waitForText('末行：x = 12')
  await mp.tapText('撤销')
  await mp.waitFor('the undo', () => !mp.text().includes('末行：x = 12'))
})
