/*
 * Takes one message from typing to a finished answer: a file is referenced through "@", the
 * keyboard's confirm sends the text, and the questions that come back are answered and submitted.
 */
import { MAIN_ROUTE } from '@test/harness/builds'
import { openWeixin } from '@test/harness/weixin'
import { readingTime } from '@test/support/readingTime'
import { expect, it } from 'vitest'

it('references a file, sends with the keyboard and answers the questions', async () => {
  const app = await openWeixin({ route: MAIN_ROUTE, signedIn: true })
  await app.waitForText('完整说明')
  const field = await app.findByLabel('消息内容')
  await app.fire(field, 'focus')
  await app.type(field, '帮我选股@行情')
  await app.tapText('行情.csv')
  await app.findByLabel('移除引用 行情.csv')

  const text = String(app.attribute(field, 'value'))
  expect(text).toMatch(/^帮我选股\[行情\.csv\]/)
  // Choosing the file rewrites the text, so the caret has to be put behind the inserted reference
  // for typing to go on there.
  await expect.poll(() => Number(app.attribute(field, 'cursor'))).toBe(text.length)
  await app.fire(field, 'confirm', { value: text })
  await app.waitFor('the empty field', () => !app.attribute(field, 'value'))

  await app.tap(await app.findByAttribute('aria-role', 'radio'))
  await readingTime()
  await app.tap(await app.findByAttribute('aria-role', 'checkbox'))
  await app.tapText('提交')
  const answers = () => app.findAll('wx-rich-text').map(block => app.attribute(block, 'nodes'))
  await app.waitFor('the answer', () => answers().join().includes('集中在家电和医药'))
  // The exact list also rules out a message or an answer sent twice.
  expect(app.gateway.conversation.effects().map(({ kind }) => kind)).toEqual(['start', 'answer'])
})
