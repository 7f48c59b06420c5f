/** A long answer streamed through the real chat in Chromium: does it get dearer as it grows, and how does it compare? */
import { openWeb, type WebApp } from '../../test/harness/web'
import { longAnswer, stepsOf } from '../../test/support/longAnswer'
import { STOCK_TABLE_HEAD, stockRows } from '../../test/support/longTable'
import { report } from './measure'
import { CHAT_ANSWER, requireEndInView, showChat } from './streaming/chatPage'
import { showMarkstream } from './streaming/markstreamPage'
import { stepCosts } from './streaming/stepCosts'

const ROUNDS = 7
const STEPS_PER_GROUP = 50
/** Only the last group counts after 500 turns. The one before it is played too, to warm the page up. */
const STEPS_GIVEN_AT_ONCE = 150

const steps = stepsOf(longAnswer(40_000), 250)
const givenSteps = steps.slice(0, STEPS_GIVEN_AT_ONCE)
const rows = stockRows(501)
const codeLines = rows.slice(1).map((_row, index) => `momentum_${index} = close.pct_change(${index}).rank(axis=1)\n`)

async function throughChat(app: WebApp, earlierTurns: number, start: string, text: readonly string[]) {
  const append = await showChat(app, earlierTurns, `开始\n\n${start}`)
  const costs = await stepCosts(app.page, text, STEPS_PER_GROUP, append, CHAT_ANSWER)
  await requireEndInView(app)
  return costs
}

async function throughMarkstream({ page }: WebApp) {
  return stepCosts(page, steps, STEPS_PER_GROUP, await showMarkstream(page), '#answer')
}

const contenders = [
  (app: WebApp) => throughChat(app, 5, '', steps),
  (app: WebApp) => throughChat(app, 500, givenSteps.join(''), steps.slice(STEPS_GIVEN_AT_ONCE)),
  throughMarkstream,
  // The first row appears together with the head.
  (app: WebApp) => throughChat(app, 5, STOCK_TABLE_HEAD + rows[0], rows.slice(1)),
  (app: WebApp) => throughChat(app, 5, '```python\n', codeLines),
]
const rounds: number[][][] = contenders.map(() => [])
// An app that stays open keeps Chromium running from one contender to the next.
const idle = await openWeb({ gatewayOptions: { sampleData: false } })
await idle.page.goto('about:blank')
for (let round = 0; round < ROUNDS; round++) {
  for (const [index, run] of contenders.entries()) {
    const app = await openWeb({ signedIn: true, gatewayOptions: { sampleData: false } })
    rounds[index].push(await run(app).finally(app.close))
  }
}
await idle.close()

const [short, long, markstream, table, code] = rounds
const fastest = (own: number[][], cost: (groups: number[]) => number) => Math.min(...own.map(cost))
const second = (groups: number[]) => groups[1]
const last = (groups: number[]) => groups[groups.length - 1]
const all = (groups: number[]) => groups.reduce((sum, ms) => sum + ms)

report('The last 50 steps, against steps 50 to 100', fastest(short, last), fastest(short, second), 1.2)
report('The last 50 steps after 500 turns, against 5 turns', fastest(long, last), fastest(short, last), 1.5)
report('All steps, against markstream-vue', fastest(short, all), fastest(markstream, all), 0.6)
report('The last 50 of 500 rows of a table, against rows 50 to 100', fastest(table, last), fastest(table, second), 1.5)
report('The last 50 of 500 lines of code, against lines 50 to 100', fastest(code, last), fastest(code, second), 1.5)
