/*
 * Tries the basic controls on the kit page, which prints what it receives as text, so that most
 * tests act on a control and then wait for that echo. Two things can't be seen that way and are
 * read elsewhere: attributes on the elements, and the style setting in the built files.
 */
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { expect, it } from 'vitest'
import { existingBuild } from '@test/harness/builds'
import { openWeixinKit } from '@test/harness/weixin'

it('marks the root with theme, font size and navigation inset, and draws icons', async () => {
  const mp = await openWeixinKit({ wx: { getMenuButtonBoundingClientRect: () => ({ bottom: 120 }) } })
  await mp.tapText('暗黑')
  await mp.tapText('大')
  const root = await mp.find('.kit')
  expect([mp.attribute(root, 'data-theme'), mp.attribute(root, 'data-font-size')]).toEqual(['dark', 'lg'])
  // The inset equals the lower edge of the platform's menu button, given as 120 above.
  expect(mp.attribute(root, 'style')).toContain('--weapp-navigation-inset:120px')
  expect(mp.attribute(await mp.find('.app-icon__shape'), 'style')).toMatch(/^-webkit-mask-image:url\("data:image/)
})

it("lets a parent's class reach the root of a control", async () => {
  const mp = await openWeixinKit()
  // The parent's class and the control's own must sit on one and the same element.
  expect([...(await mp.find('.own-row')).classList]).toContain('app-button')

  // Without shared styles the class would arrive, but not the parent's rules for it.
  const settings = path.join(existingBuild('weixin-kit'), 'pages-sub/kit/sections/ButtonSection.json')
  expect(JSON.parse(readFileSync(settings, 'utf8')).styleIsolation).toBe('shared')
})

it('presses a button once, and never a disabled one', async () => {
  const mp = await openWeixinKit()
  await mp.tap('.disabled-primary')
  await mp.tap('.enabled-primary')
  await mp.waitForText('已按下 1 次')
})

it('writes a filtered text back to its field, and confirms with the whole text', async () => {
  const mp = await openWeixinKit()
  const code = await mp.find('.field-code wx-input')
  await mp.type(code, '12a3')
  await mp.waitForText('已输入：123')
  // The field itself must lose the "a", not just the value told to the page; otherwise the two
  // would differ.
  expect(mp.attribute(code, 'value')).toBe('123')

  await mp.type('.field-search wx-input', '6')
  // Only "6" was told by an input event, so the search has to use the text that the confirm
  // carries.
  await mp.fire('.field-search wx-input', 'confirm', { value: '600519' })
  await mp.waitForText('已搜索：600519')
})

it('asks in its own dialogs', async () => {
  const mp = await openWeixinKit()
  await mp.tap('.ask-danger')
  // The tags must appear as typed, so the dialog shows its message as text and not as markup.
  await mp.waitForText('<b>动量因子</b>')
  await mp.tapText('取消')
  await mp.waitForText('回答：false')

  await mp.tap('.ask-prompt')
  const field = await mp.find('.dialog__field wx-textarea')
  expect(mp.attribute(field, 'value')).toBe('动量因子')
  await mp.type(field, ' 反转因子 ')
  await mp.tapText('确定')
  // The spaces around the typed text are gone from the answer.
  await mp.waitForText('回答："反转因子"')
})

it('measures a panel, copies, and knows when its page is hidden', async () => {
  const mp = await openWeixinKit({ rectangleOf: () => ({ left: 0, top: 0, width: 222, height: 44 }) })
  await mp.waitForText('面板宽 222')
  await mp.tap('.copy')
  await mp.waitForText('已复制')
  mp.hide()
  await mp.waitForText('窄屏，隐藏')
})
