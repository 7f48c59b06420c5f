/*
 * Tries the checkers themselves on pages with known faults, so that an empty list from them means
 * something in the tours. Small pieces of HTML go through `layoutFaults` and
 * `accessibilityViolations`. The check for WeChat runs on the app's sign-in page, first as it is
 * and then with its buttons moved.
 */
import { SIGN_IN_ROUTE } from '@test/harness/builds'
import { layoutFaults } from '@test/harness/layoutFaults'
import { accessibilityViolations, openWeb } from '@test/harness/web'
import { openWeixinView } from '@test/harness/weixinView'
import { expect, it } from 'vitest'

const narrow = (style: string, content: string) => `<div style="width:40px;${style}">${content}</div>`
const WORDS = '<span style="white-space:nowrap">a rather long line</span>'

/**
 * Each row holds the HTML and a part of the one fault it must cause, or null for none. A button
 * pushed below a 50px box is out of reach when the box hides its overflow, but not when the box
 * scrolls, even under 2000px of content.
 */
const Layouts: [html: string, fault: string | null][] = [
  ['<div style="width:2000px;height:10px"></div>', 'page scrolls sideways'],
  ['<button style="position:fixed;left:-20px;width:60px"></button>', 'control out of reach'],
  ['<button style="position:fixed;bottom:-20px;height:30px">a</button>', 'control out of reach'],
  [
    '<div style="height:50px;overflow:hidden"><p style="height:60px"></p><button>a</button></div>',
    'control out of reach',
  ],
  ['<div style="height:0;overflow:hidden auto">a panel without height</div>', 'text cut'],
  ['<button>a</button><div style="position:absolute;inset:0 auto auto 0;width:90px;height:90px">', 'control covered'],
  [narrow('overflow:hidden', WORDS), 'text cut'],
  [`<button style="width:40px">${WORDS}</button>`, 'text leaves its box'],
  [`<div style="display:flex">${narrow('', WORDS)}<b>next</b></div>`, 'text runs into'],
  [narrow('overflow-wrap:anywhere', '1,234,567.89'), 'number broken'],
  [narrow('overflow:hidden;text-overflow:ellipsis', WORDS), null],
  [narrow('overflow:auto;border:1px solid', WORDS), null],
  ['<div style="height:50px;overflow:auto"><p style="height:2000px"></p><button>a</button></div>', null],
]

it('finds each kind of fault, and none in an ellipsis or a scroller', async () => {
  const { page } = await openWeb()
  await page.goto('about:blank')
  for (const [html, fault] of Layouts) {
    await page.setContent(`<!doctype html>${html}`)
    // The list must hold exactly one entry, so a second fault reported for the same HTML fails
    // too.
    expect(await layoutFaults(page), html).toEqual(fault ? [expect.stringContaining(fault)] : [])
  }

  // 保存参数 and 已经保存 share 保存 and pass, while 撤销链接 has no character in common with 下载图片 and is the
  // only one reported.
  await page.setContent(
    '<main><button aria-label="保存参数">已经保存</button> <button aria-label="撤销链接">下载图片</button></main>',
  )
  expect(await accessibilityViolations(page, 'main')).toEqual([expect.stringMatching(/^label-content.*撤销链接/)])
})

it('finds what lies under the menu button of WeChat', async () => {
  const app = await openWeixinView({ route: SIGN_IN_ROUTE })
  await app.page.getByRole('button', { name: '登录', exact: true }).waitFor()
  expect(await app.platformFaults()).toEqual([])
  // The page had no fault until now, so what is found next comes from this style.
  await app.page.addStyleTag({ content: '[role=button] { position: fixed; top: 55px; left: 300px }' })
  expect(await app.platformFaults()).toEqual([expect.stringContaining('under the menu button')])
})
