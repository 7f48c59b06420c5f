/*
 * Takes strategies and factors through the research workbench in a browser: creating, editing,
 * running, sharing, tuning and deleting. openResearch opens a page by its query and adds ways to
 * wait for the save state and to switch panes. The tests act on both ends: they use the page as a
 * person would, and reach into the gateway to pause work, lose replies, write as a second editor
 * or read what was really stored.
 */
import { output, started } from '@gateway/conversation/script'
import { SampleResearch, SampleStrategies } from '@gateway/research/samples'
import { crossoverSource, factorSource } from '@gateway/research/seed/sources'
import { MAIN_ROUTE } from '@test/harness/builds'
import { accessibilityViolations, openWeb, type WebOptions } from '@test/harness/web'
import { userOf } from '@test/support/webUser'
import { expect, it } from 'vitest'

const Factor = {
  section: 'factors',
  noun: '因子',
  run: '运行分析',
  source: factorSource('一月动量', 20, 'close.pct_change(window)'),
}
const Strategy = { section: 'strategies', noun: '策略', run: '运行回测', source: crossoverSource(5, 20, 5) }

async function openResearch(query: string, options: WebOptions = {}) {
  const app = await openWeb({ route: `${MAIN_ROUTE}?${query}`, signedIn: true, ...options })
  const { page } = app
  const { button } = userOf(page)
  return {
    ...app,
    button,
    editor: page.getByRole('textbox', { name: '代码编辑' }),
    // The button is found by the same name throughout, while its text tells the state of saving.
    saveState: (text: string) => button('保存参数').filter({ hasText: text }).waitFor(),
    showPane: (name: string) => page.getByRole('tab', { name, exact: true }).click(),
  }
}

it.each([
  ['a factor', 'wide', Factor],
  ['a factor', 'phone', Factor],
  ['a strategy', 'wide', Strategy],
  ['a strategy', 'phone', Strategy],
])(
  'takes %s from its creation to a shared report and a tuning (%s)',
  async (_, size, { section, noun, run, source }) => {
    const viewport = size === 'wide' ? { width: 1440, height: 900 } : 'phone'
    const { page, gateway, button, editor, saveState, showPane } = await openResearch(`section=${section}`, {
      viewport,
    })
    const dialog = page.getByRole('dialog')

    await button(`新建${noun}`).click()
    await dialog.getByRole('radio', { name: '股票' }).waitFor()
    await dialog.getByRole('textbox').first().fill('我的研究')
    await page.keyboard.press('Enter')
    await page.getByText(/已创建/).waitFor()
    await editor.fill(source)
    await page.getByText('验证通过').waitFor()
    await saveState('已保存')
    // The id is taken from the gateway, which must list the new asset first; the next line makes
    // sure it is the right one.
    const { id } = gateway.research.assetsOf(1001)[0]
    expect(gateway.research.asset(id)).toMatchObject({ title: '我的研究', code: source })

    // With work paused, the run cannot finish before the connection is cut. Its result then has to
    // reach the page without the old connection, so the order of pause, cut and resume matters.
    gateway.research.pause()
    await button(run).first().click()
    await button(/^取消(分析|回测)/).waitFor()
    const [runId] = gateway.research.historyOf(id, 'run')
    gateway.realtime.cutAll()
    gateway.research.resume()
    await page.locator('.research .chart-canvas[data-status=ready]').first().waitFor()
    await button(/保存.*版本/).click()
    await dialog.getByRole('textbox', { name: '版本名称' }).fill('第一版')
    await dialog.getByRole('button', { name: '保存版本', exact: true }).click()
    await page.getByText('版本已保存').waitFor()
    expect(await accessibilityViolations(page, '.research')).toEqual([])

    await button(/^分享/).click()
    await expect.poll(() => gateway.research.shareTokenOf(runId)).toBeTruthy()
    await dialog.getByText(gateway.research.shareTokenOf(runId)!).waitFor()
    await button('关闭分享').click()
    await showPane('版本历史')
    await button('查看 V1：第一版 的参数').waitFor()

    await showPane('调优历史')
    await button('运行参数调优').click()
    // Without this wait the conversation could pass for idle before the tuning had even begun.
    await expect.poll(() => gateway.research.historyOf(id, 'tuning')).toHaveLength(1)
    await gateway.conversation.whenIdle()
    // Either the results show at once or the workspace has to be opened first; first() is needed
    // because both may match.
    await page.getByRole('table', { name: '参数组合' }).or(button('打开工作区')).first().waitFor()
    if (await button('打开工作区').isVisible()) await button('打开工作区').click()
    // The second candidate is taken, and its values must differ from the source, or the last check
    // would fail.
    await button('应用此参数').nth(1).click()
    await page.getByText('候选已应用，源码和参数已更新').waitFor()
    await showPane('参数设置')
    expect(await editor.inputValue()).toBe(gateway.research.asset(id).code)
    expect(await editor.inputValue()).not.toBe(source)
  },
)

it('loses no edit to the agent, a second editor, a lost reply or a reload', async () => {
  const { id } = SampleStrategies.rotation
  const { page, gateway, button, editor, saveState, showPane } = await openResearch('session_id=session-2')
  const stored = () => gateway.research.asset(id)
  const original = stored().code
  await button('打开工作区').click()
  await page.locator('.research').getByText('夏普比率').first().waitFor()
  await showPane('参数设置')

  const resource = gateway.research.edit(id, { code: `${original}# agent\n` })
  gateway.conversation.scriptNextRun([started(), output(resource)])
  await page.getByRole('textbox', { name: '消息内容', exact: true }).fill('改一下')
  await page.keyboard.press('Enter')
  await expect.poll(() => editor.inputValue()).toContain('# agent')

  // The gateway stores '# one' although the page never hears of it and reports a failure. The next
  // edit thus starts from a save the page believes lost, and must still go through.
  gateway.faults.loseReply('PUT strategies/:id/source')
  await editor.fill(`${stored().code}# one\n`)
  await saveState('保存失败，重试')
  await editor.fill(`${stored().code}# two\n`)
  await saveState('已保存')
  expect(stored().code).toBe(`${original}# agent\n# one\n# two\n`)

  // The save gets no answer, so the draft is still pending when another editor writes and the page
  // reloads. Keeping the draft replaces the code only: the other editor's description stays.
  gateway.faults.hang('PUT strategies/:id/source')
  await editor.fill(`${original}# mine\n`)
  await saveState('正在保存…')
  gateway.research.edit(id, { code: `${original}# theirs\n`, description: '另一台设备写的' })
  await page.reload()
  await button('保留我的草稿').click()
  await expect.poll(stored).toMatchObject({ code: `${original}# mine\n`, description: '另一台设备写的' })
})

it("shows the user's own run again after a reload, and the linked run when its link is opened anew", async () => {
  const { id, strategy_id } = SampleResearch.strategy_backtest
  const { page, context, button } = await openResearch(`strategy_id=${strategy_id}&run_id=${id}`)
  const shownRun = (tab = page) => tab.getByRole('combobox', { name: '选择回测历史' }).innerText()
  // The text contains the run's status, so it is kept for comparison only after the run has
  // succeeded.
  await expect.poll(() => shownRun()).toContain('成功')
  const linkedRun = await shownRun()
  await button('运行回测').first().click()
  await expect.poll(() => shownRun()).not.toBe(linkedRun)
  await expect.poll(() => shownRun()).toContain('成功')
  const ownRun = await shownRun()

  await page.reload()
  await expect.poll(() => shownRun()).toBe(ownRun)
  // The new tab shares cookies and local storage with the first, and the address still leads to
  // the linked run. What was run in one tab must therefore not decide what the other shows.
  const newTab = await context.newPage()
  await newTab.goto(page.url())
  await expect.poll(() => shownRun(newTab)).toBe(linkedRun)
})

it('follows a link that Back leads to, and one whose page was reloaded before it had started', async () => {
  const { id, strategy_id } = SampleResearch.strategy_backtest
  const { page, gateway } = await openResearch(`strategy_id=${strategy_id}&run_id=${id}`)
  const shownRun = () => page.getByRole('combobox', { name: '选择回测历史' }).innerText()
  await expect.poll(shownRun).toContain('成功')
  const linkedRun = await shownRun()
  const address = page.url()
  const otherRun = gateway.research.historyOf(strategy_id, 'run').find(run => run !== id)!

  await page.goto(address.replace(id, otherRun))
  await expect.poll(shownRun).not.toBe(linkedRun)
  await expect.poll(shownRun).toContain('成功')
  await page.goBack()
  await expect.poll(shownRun).toBe(linkedRun)

  await page.goForward()
  await expect.poll(shownRun).not.toBe(linkedRun)
  // The blank page leaves the app first, so the request awaited belongs to the new load. The empty
  // handler neither answers nor passes requests on, which holds the page before it can start;
  // after the reload it must still follow the link, not show the run seen before.
  await page.goto('about:blank')
  await page.route('**/api/**', () => {})
  await Promise.all([page.waitForRequest('**/api/**'), page.goto(address)])
  await page.unroute('**/api/**')
  await page.reload()
  await expect.poll(shownRun).toBe(linkedRun)
})

it('keeps the space between two words of a name through the autosave between them', async () => {
  const { id } = SampleStrategies.rotation
  const { page, gateway, button, saveState } = await openResearch(`strategy_id=${id}`)
  await button('编辑策略名称').click()
  // The stored title is trimmed to 'ETF'. Were that written back into the field, typing on would
  // give 'ETFAlpha'. The typing also relies on the field keeping the focus.
  await page.getByRole('textbox', { name: '策略名称' }).fill('ETF ')
  await expect.poll(() => gateway.research.asset(id).title).toBe('ETF')
  await saveState('已保存')
  await page.keyboard.type('Alpha')
  await expect.poll(() => gateway.research.asset(id).title).toBe('ETF Alpha')
})

it('deletes from the library without opening the card', async () => {
  const { title } = SampleStrategies.blank
  const { page, button } = await openResearch('section=strategies')
  await button(`删除策略 ${title}`).click()
  await page.getByRole('alertdialog').or(page.getByRole('dialog')).getByRole('button', { name: '确定' }).click()
  await button(`打开策略 ${title}`).waitFor({ state: 'detached' })
  // The samples must hold seven strategies for six to remain.
  await button('全部 6').waitFor()
})

it('moves the divider by mouse and keyboard, and remembers its place', async () => {
  const viewport = { width: 1600, height: 900 }
  const { page } = await openResearch(`strategy_id=${SampleStrategies.bound.id}`, { viewport })
  const divider = page.getByRole('separator', { name: '调整策略详情左右面板宽度' })
  const place = async () => Number(await divider.getAttribute('aria-valuenow'))
  const before = await place()
  const { x, y } = (await divider.boundingBox())!
  await page.mouse.move(x + 7, y + 100)
  await page.mouse.down()
  await page.mouse.move(x - 143, y + 100)
  await page.mouse.up()
  await divider.press('ArrowRight')

  await page.reload()
  // From x + 7 to x - 143 is 150 to the left, and ArrowRight brings 20 back, which leaves 130.
  await expect.poll(place).toBe(before - 130)
})
