/*
 * Takes one strategy from the library list through its source, its backtest and its tuning
 * history. The source has 3,000 lines, so the size check at the end covers both loading and
 * editing a long text.
 */
import { SampleStrategies } from '@gateway/research/samples'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openWeixin } from '@test/harness/weixin'
import { sampleCode } from '@test/kit/sampleCode'
import { expect, it } from 'vitest'

it('opens a strategy from the library, saves a long source in small updates and shows its results', async () => {
  const { id, title } = SampleStrategies.bound
  const mp = await openWeixin({ route: `${MAIN_ROUTE}?section=strategies`, signedIn: true })
  // The long source is in place before the strategy is opened, so the editor loads it.
  mp.gateway.research.edit(id, { code: sampleCode(3_000) })
  // For a screen reader: a card of the list.
  await mp.findByAttribute('role', 'listitem')
  await mp.tapLabel(`打开策略 ${title}`)
  await mp.waitForText('因子版本绑定')

  await mp.tap('.source .code-row__code')
  await mp.type(await mp.find('.source wx-textarea'), `${sampleCode(3_000)}x = 1`)
  await expect.poll(() => mp.gateway.research.asset(id).code).toMatch(/x = 1$/)

  await mp.tapText('策略回测')
  await mp.waitForText('夏普比率')
  await mp.waitFor('the equity curve', () => mp.canvasCalls.some(([, text]) => text === '账户净值/万'))
  await mp.tapText('调优历史')
  await mp.waitForText('应用此参数')
  // The largest single update must stay below 262,144 bytes.
  expect(Math.max(...mp.updateBytes)).toBeLessThan(256 * 1024)
})
