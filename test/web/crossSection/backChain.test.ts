/*
 * Checks on a phone-sized page that Back closes one open layer at a time, last opened first, and
 * that one more Back leaves the app. A row of the table gives the query that selects a section and
 * the pairs of opener and layer, from the outermost inwards. One helper walks these pairs forwards
 * and then backwards.
 */
import { SampleResearch, SampleStrategies } from '@gateway/research/samples'
import { openMainPage, ROTATION_SESSION, type MainPage } from '@test/support/mainPage'
import { expect, it } from 'vitest'

/** Opens the layers one over the other, then closes one with each Back. */
async function stackAndBackOut({ page, pressBack }: MainPage, layers: [opener: string, layer: string][]) {
  // Takes the first visible match, since the same selector can also fit elements that are hidden.
  const shown = (selector: string) => page.locator(selector).filter({ visible: true }).first()
  for (const [opener, layer] of layers) {
    await shown(opener).click()
    await shown(layer).waitFor()
  }
  // Reverses a copy, because reverse would change the caller's array in place.
  for (const [opener, layer] of [...layers].reverse()) {
    await pressBack()
    await shown(layer).waitFor({ state: 'hidden' })
    await shown(opener).waitFor()
    // The app steps forward again after a press that it has used.
    await expect.poll(() => page.evaluate(() => history.state.position - history.state.enteredAt)).toBe(1)
  }
}

/**
 * The name becomes a pattern tied to the start, so "编辑" also finds a longer label that begins with
 * it. For a dialog it may stand anywhere, and without a name any dialog fits.
 */
const button = (name: string) => `role=button[name=/^${name}/]`
const dialog = (name = '') => `role=dialog[name=/${name}/]`
const LIST = 'role=listbox'

it.each<[string, string, [string, string][]]>([
  [
    'paper trading',
    'section=trading',
    [
      [button('螺纹钢趋势仿真'), 'role=heading[name="账户指标"]'],
      [button('编辑'), dialog()],
      ['role=dialog >> role=combobox', LIST],
    ],
  ],
  [
    'the market',
    'section=market',
    [
      ['text=贵州茅台', button('返回标的列表')],
      [button('展开'), button('收起')],
    ],
  ],
  [
    'the schedules',
    'section=schedules',
    [
      [button('新建任务'), dialog()],
      ['role=combobox[name="排程类型"]', LIST],
    ],
  ],
  [
    'the account centre',
    'section=profile',
    [
      [button('账单日期范围'), 'role=combobox[name="开始日期"]'],
      ['role=combobox[name="开始日期"]', button('今天')],
    ],
  ],
  [
    'a tuning',
    `strategy_id=${SampleStrategies.movingAverage.id}&tuning_id=${SampleResearch.strategy_tuning.id}`,
    [
      [button('查看第 2 组回测结果'), dialog('候选运行详情')],
      ['role=dialog >> role=button[name=/的行情与成交$/]', dialog('标的 K 线与成交')],
    ],
  ],
  ['the composer', ROTATION_SESSION, [[button('选择模型与思考强度'), dialog()]]],
])('backs out of %s layer by layer', async (_, query, layers) => {
  const app = await openMainPage(query, { viewport: 'phone' })
  await stackAndBackOut(app, layers)
  // With three layers, as in paper trading, this is the fourth Back. Reaching the blank page shows
  // that the layers left no extra history entry behind.
  await app.pressBack()
  await app.page.waitForURL('about:blank')
})
