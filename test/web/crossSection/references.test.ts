/*
 * Tests the way from documents to the conversation and the way back. The first test gathers
 * references from files, folders and research assets as chips in the composer, sends them as one
 * message and checks their kinds in the request. The second seeds an answer full of links and
 * opens them one after another, waiting each time for what the workbench should show.
 */
import { say, started } from '@gateway/conversation/script'
import { SampleFactors, SampleResearch, SampleStrategies } from '@gateway/research/samples'
import { openMainPage, ROTATION_SESSION, titled, TUNING } from '@test/support/mainPage'
import { expect, it } from 'vitest'

const LONG_JOURNEY_MS = 240_000

it(
  'takes a reference from every panel into one message',
  async () => {
    const { page, gateway, press, button, goTo, composer, workbench } = await openMainPage(ROTATION_SESSION)
    const chips = page.locator('.reference-chip')
    const menuItem = (name: string) => page.getByRole('menuitem', { name, exact: true })
    // Taking a reference has to close the workbench and bring the composer back, which is why each
    // round below opens its panel anew.
    async function expectChips(count: number) {
      await composer.waitFor()
      await workbench.waitFor({ state: 'hidden' })
      await expect.poll(() => chips.count()).toBe(count)
    }
    async function openInLibrary(library: string, title: string, tab: string) {
      await goTo(library)
      await workbench.getByText(title, { exact: true }).filter({ visible: true }).click()
      await page.getByRole('tab', { name: tab }).click()
    }

    // The order matters: AGENTS.md, 数据 and momentum.py give the file, directory and file of the
    // message, and the factor heads its asset references.
    const menus = [
      () => press('文件操作 AGENTS.md'),
      () => press('文件操作 数据'),
      () => page.getByRole('tab', { name: 'momentum.py' }).click({ button: 'right' }),
      () => button(`打开因子 ${SampleFactors.momentum.title}`).click({ button: 'right' }),
    ]
    for (const [index, openMenu] of menus.entries()) {
      await press('打开工作区')
      await openMenu()
      await menuItem('引用到对话').click()
      await expectChips(index + 1)
    }

    // Listed in the order in which the message must carry them after the factor.
    const documents = [
      ['策略库', SampleStrategies.futures.title, '参数设置', '引用到对话'],
      ['策略库', SampleStrategies.movingAverage.title, '策略回测', '引用回测'],
      ['策略库', SampleStrategies.movingAverage.title, '调优历史', '引用调优'],
      ['因子库', SampleFactors.reversal.title, '因子分析', '引用分析'],
      ['因子库', SampleFactors.reversal.title, '版本历史', /^引用 .*行业中性/],
      ['因子库', SampleFactors.lowVolatility.title, '调优历史', '引用调优'],
    ] as const
    for (const [index, [library, title, tab, action]] of documents.entries()) {
      await openInLibrary(library, title, tab)
      await press(action)
      // The chips add up over both loops: with four menus, the third document has index 2 and must
      // bring the count to 4 + 2 + 1 = 7.
      await expectChips(menus.length + index + 1)
    }

    await composer.fill('一起看看')
    await press('发送')
    // Undefined until the message has been posted, so the poll below waits for it.
    const sent = () => gateway.requests('POST sessions/:id/messages')[0]?.body
    // Turns 'file directory' into [{ kind: 'file' }, { kind: 'directory' }]. The match ignores
    // further fields but not the length or order of the arrays.
    const ofKinds = (kinds: string) => kinds.split(' ').map(kind => ({ kind }))
    await expect.poll(sent).toMatchObject({
      workspace_references: ofKinds('file directory file'),
      asset_references: ofKinds(
        'factor strategy strategy_backtest strategy_tuning factor_analysis factor_version factor_tuning',
      ),
    })
  },
  LONG_JOURNEY_MS,
)

const researchLink = (kind: keyof typeof SampleResearch) =>
  `mirt://${kind.replace('_', '-')}/${SampleResearch[kind].id}`

/** In this order each link finds the workbench on another kind of document, or on another asset. */
const LINKS = [
  ['./rank.py', ['text=rank_industries']],
  [researchLink('strategy_backtest'), ['text=冻结回测', 'role=heading[name="净值曲线"]']],
  [`./${encodeURIComponent('数据')} "mirt-ref:directory"`, ['role=button[name="文件操作 行情.csv"]']],
  [`mirt://strategy/${SampleStrategies.futures.id}`, [titled(SampleStrategies.futures.title)]],
  [researchLink('strategy_tuning'), [titled(SampleStrategies.movingAverage.title), TUNING]],
  [researchLink('factor_analysis'), ['text=冻结分析']],
  [researchLink('factor_tuning'), [titled(SampleFactors.lowVolatility.title), TUNING]],
  [`mirt://factor/${SampleFactors.momentum.id}`, [titled(SampleFactors.momentum.title)]],
  [researchLink('factor_version'), ['text=版本冻结快照 · 行业中性']],
] as const

it.each(['desktop', 'phone'] as const)(
  'leads from the links of an answer into every panel on a %s',
  async viewport => {
    // The index makes each link's name unique, so that 打开 链接3 finds one button.
    const answer = LINKS.map(([target], index) => `[链接${index}](${target})`).join('、')
    const { page, press, button } = await openMainPage('', {
      viewport,
      beforeStart({ gateway }) {
        // Written before the app starts, so that the first link finds a file whose text is its
        // sign.
        gateway.workspace.filesOf(1001).write('rank.py', 'rank_industries')
        gateway.conversation.seedSession({ turns: [{ text: '所有成果', script: [started(), say(answer)] }] })
      },
    })
    if (viewport === 'phone') await press('打开导航')
    await press('所有成果')

    for (const [index, [, signs]] of LINKS.entries()) {
      // On a phone the workbench has to be closed to reach the next link. On a desktop it stays
      // open, and each link replaces what the last one showed.
      if (viewport === 'phone' && index > 0) await press('收起工作区')
      await button(`打开 链接${index}`).click()
      for (const sign of signs) await page.locator(sign).filter({ visible: true }).first().waitFor()
    }
  },
  LONG_JOURNEY_MS,
)
