/*
 * Opens the kit's select, date and time controls and checks what they tell their parent. openKit
 * gives measured elements a fixed rectangle, so that menu positions can be computed, and events
 * reads the log the page keeps, which grows through a test and so also proves order and number.
 */
import { expect, it } from 'vitest'
import { openWeixinKit } from '@test/harness/weixin'

async function openKit() {
  const mp = await openWeixinKit({ rectangleOf: () => ({ left: 20, top: 100, width: 200, height: 44 }) })
  const events = () => mp.findAll('.popup-events')[0]?.textContent
  return { mp, events }
}

it('chooses an option and tells the parent once, in order', async () => {
  const { mp, events } = await openKit()
  await mp.tapLabel('市场')
  // The menu takes the trigger's left edge and width, and its top is the trigger's lower edge, 100
  // + 44, plus 5.
  expect(mp.attribute(await mp.find('.menu'), 'style')).toContain('left:20px;top:149px;width:200px;height:170px')
  await mp.tapLabel('期权（暂未开放）')
  await mp.tapLabel('场内基金')
  // The closed option left no trace in the log and did not shut the menu.
  await expect.poll(events).toBe('blur() update("fund")')
  expect(mp.findAll('.menu')).toEqual([])
})

it("draws the owner's slot, and keeps the type of a value", async () => {
  const { mp, events } = await openKit()
  await mp.waitForText('调仓：未设置')
  await mp.tapLabel('调仓周期')
  await mp.tapLabel('20 个交易日')
  await mp.waitForText('调仓：20 个交易日')
  // No quotes: the value stays a number.
  expect(events()).toBe('update(20)')
})

it('opens a long list at its value, searches it and confirms', async () => {
  const { mp, events } = await openKit()
  await mp.tapLabel('时区')
  const list = await mp.find('.menu wx-scroll-view')
  // With 202 rows of 32 above it, the chosen row is centred in a list 268 high: 6,464 less 118
  // gives 6,346.
  expect(mp.attribute(list, 'scroll-top')).toBe(202 * 32 - (268 - 32) / 2)

  await mp.type('.menu wx-input', 'asia')
  await expect.poll(() => mp.findAll('.option').length).toBe(2)
  // The confirm may carry text that no input event has told yet.
  await mp.fire('.menu wx-input', 'confirm', { value: '纽约' })
  await expect.poll(events).toBe('update("America/New_York")')
})

it('picks a date through years and months, and closes when the page hides', async () => {
  const { mp, events } = await openKit()
  // Going back from January must also change the year.
  for (const label of ['开始日期', '选择年份', '2025年', '1月', '上个月', '2024-12-31']) await mp.tapLabel(label)
  await expect.poll(events).toBe('blur() update("2024-12-31")')

  await mp.tapLabel('开始日期')
  await mp.find('.calendar')
  mp.hide()
  await expect.poll(() => mp.findAll('.calendar')).toEqual([])
})

it("takes a time from the platform's picker and clears it", async () => {
  const { mp, events } = await openKit()
  await mp.fire('.trigger wx-picker', 'change', { value: '14:05' })
  await mp.waitForText('14:05')
  await mp.tapLabel('清除开始时间')
  // Here blur follows each update, whereas a menu or calendar tells blur first.
  await expect.poll(events).toBe('update("14:05") blur() update("") blur()')
})
