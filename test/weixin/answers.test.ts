/*
 * Checks that conversations with long content reach the mini program's view in small pieces, and
 * that their tables, costs and assets still work. openConversation seeds the given turns on a
 * fresh gateway and waits until an answer is drawn. The tests then stream more text through
 * beginAnswer and read app.updateBytes, which gathers the size of each update, either from a
 * remembered index or after emptying it.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { SessionSeed } from '@gateway/conversation/controls'
import { end, say, started } from '@gateway/conversation/script'
import { startGateway } from '@gateway/index'
import { openWeixin } from '@test/harness/weixin'
import { longAnswer, stepsOf } from '@test/support/longAnswer'
import { STOCK_TABLE_HEAD, stockRows } from '@test/support/longTable'
import { beginAnswer, chatRouteOf } from '@test/support/streamedAnswer'
import { expect, it, onTestFinished, vi } from 'vitest'

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)

async function openConversation(turns: SessionSeed['turns']) {
  const gateway = await startGateway({ sampleData: false })
  const sessionId = gateway.conversation.seedSession({ turns, ageMs: 600_000 })
  const app = await openWeixin({
    gateway,
    signedIn: true,
    route: chatRouteOf(sessionId),
    rectangleOf: () => ({ left: 20, top: 300, width: 44, height: 44 }),
  })
  onTestFinished(() => gateway.close())
  await app.find('.next-conversation-markdown')
  // Without a view this gives the text "undefined", so a wait that searches it goes on trying
  // instead of throwing.
  const htmlOf = (view?: Element) => String(view && app.attribute(view, 'nodes'))
  return { app, sessionId, lastHtml: () => htmlOf(app.findAll('wx-rich-text').pop()) }
}

it('sends a long answer to the view in small updates that do not grow with it', async () => {
  const { app, sessionId, lastHtml } = await openConversation(['你好'])
  const answer = beginAnswer(app.gateway, sessionId)
  const steps = stepsOf(longAnswer(100_000), 1250)

  // Each step counts as a parse interval, so that none is merged with the next however fast the machine is.
  let skippedMs = 0
  // The real function is kept before the spy replaces it; calling Date.now inside the mock would
  // recurse without end.
  const realNow = Date.now
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => realNow() + skippedMs)
  onTestFinished(() => clock.mockRestore())

  const bytesByTenth: number[] = []
  // Ten rounds of 125 steps cover the 1,250 steps, and each round's bytes are summed on their own
  // for the comparison below.
  for (let tenth = 0; tenth < 10; tenth++) {
    const from = app.updateBytes.length
    for (const step of steps.slice(tenth * 125, (tenth + 1) * 125)) {
      const before = app.updateBytes.length
      skippedMs += 80
      answer.write(step)
      // A step that only begins a table draws nothing.
      for (let tries = 0; tries < 50 && app.updateBytes.length === before; tries++) await sleep(2)
    }
    bytesByTenth.push(sum(app.updateBytes.slice(from)))
  }
  answer.write('\n\n```\n\n全文完')
  answer.finish()
  await app.waitFor('the end', () => lastHtml().includes('全文完'))
  await app.waitFor('the stored turn', () => app.findAll('.metrics-trigger').length === 2)

  expect(Math.max(...app.updateBytes)).toBeLessThanOrEqual(256 * 1024)
  // The second tenth is the yardstick, and the floor keeps the ratio from resting on a trifle. If
  // updates grew with the answer, the last tenth, some six times as far into the text, would cost
  // about six times as much, far above 1.5.
  expect(bytesByTenth[1]).toBeGreaterThan(10_000)
  expect(bytesByTenth[9] / bytesByTenth[1]).toBeLessThanOrEqual(1.5)
}, 240_000)

const table = STOCK_TABLE_HEAD + stockRows(1000).join('')
const list = Array.from({ length: 2500 }, (_unused, row) => `${row + 1}. 第 ${row + 1} 条：**动量**仍然有效\n`).join('')

it.each([
  ['table of 1,000 rows', table, '600999.SH', '| 1001 | 末行 |\n'],
  ['list of 2,500 items', list, '第 2500 条', '2501. 末行\n'],
])('sends a %s in small updates, stored or arriving', async (_name, text, lastRow, more) => {
  const { app, sessionId, lastHtml } = await openConversation([
    { text: '全部', script: [started(), say(text), end('completed')] },
  ])
  await app.waitFor('the last row', () => lastHtml().includes(lastRow))

  const answer = beginAnswer(app.gateway, sessionId)
  answer.write('开始')
  await app.waitFor('the start', () => lastHtml().includes('开始'))
  answer.write(`\n\n${text}`)
  await app.waitFor('the last row again', () => lastHtml().includes(lastRow))
  // Nothing has been cleared so far, so this limit covers both the stored answer and the one that
  // arrived in a single large write.
  expect(Math.max(...app.updateBytes)).toBeLessThan(64 * 1024)

  // Emptied in place, because the app goes on adding to this same array. From here the sum counts:
  // one more row must not send the whole table or list again.
  app.updateBytes.length = 0
  answer.write(more)
  await app.waitFor('one more row', () => lastHtml().includes('末行'))
  expect(sum(app.updateBytes)).toBeLessThan(64 * 1024)
})

it('shows a table of 1,000 rows of which one holds a file', async () => {
  // A string pattern replaces only the first match, so a single row gets the link. The count below
  // shows that the other rows aren't drawn part by part for its sake.
  const text = table.replace('样本500', '[样本500](./a.md)')
  const { app } = await openConversation([{ text: '全部', script: [started(), say(text), end('completed')] }])
  await app.waitForText('600999.SH')
  await app.findByLabel('打开 样本500')
  expect(app.findAll('.inline-parts')).toHaveLength(1)
})

it("shows an answer's buttons and its costs, and opens an asset", async () => {
  const { app } = await openConversation(['回测一下'])
  await app.tapLabel('查看运行详情')
  await app.waitForText('合计1.224 算力')
  await app.tapLabel('关闭运行详情')
  await app.waitFor('the popup to close', () => !app.text().includes('本轮累计用量'))

  await app.tapLabel('打开 龙头动量轮动')
  await app.find('.workbench-tab')
})
