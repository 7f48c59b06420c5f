import { expect, it } from 'vitest'
import { openWeixin } from '@test/harness/weixin'

it('opens a conversation from the drawer, and starts a new one', async () => {
  const mp = await openWeixin({ route: 'pages-sub/next/index', signedIn: true })
  const currentRows = () => mp.findAll('.session-row__main').filter(row => mp.attribute(row, 'aria-current') === 'page')

  await mp.tap(await mp.findByAttribute('aria-label', '打开导航'))
  await mp.tap(await mp.findByAttribute('aria-label', '今日盘面'))
  await mp.waitFor('the open conversation', () => currentRows().length > 0)
  expect(currentRows().map(row => row.textContent?.trim())).toEqual(['今日盘面'])
  expect(mp.gateway.requests('GET sessions')).toHaveLength(1)

  await mp.tap(await mp.findByAttribute('aria-label', '打开导航'))
  await mp.tapText('新增会话')
  await mp.waitFor('a new conversation', () => currentRows().length === 0)
})
