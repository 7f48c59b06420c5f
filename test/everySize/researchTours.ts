/*
 * Walks through the strategies and the factors, from the list to one item and on through its tabs.
 * The titles come from the gateway's sample data, so the tours follow when a sample is renamed.
 * The views build on each other: what one opens, the next uses or closes with `escape`.
 */
import { SampleFactors, SampleStrategies } from '@gateway/research/samples'
import { signedInAt, type Tour } from './visitor'

const strategies: Tour = {
  name: 'the strategies',
  start: signedInAt('section=strategies'),
  views: {
    library: ({ sees }) => sees(SampleStrategies.bound.title),
    async creation({ press, find }) {
      await press('新建策略')
      await find('radio', '股票').waitFor()
    },
    async settings({ escape, press, tab, sees }) {
      await escape()
      await press(`打开策略 ${SampleStrategies.bound.title}`)
      await tab('参数设置')
      await sees('因子版本绑定')
    },
    async calendar({ find }) {
      await find('combobox', '开始日期').click()
      await find('button', '今天').waitFor()
    },
    async 'bound version'({ escape, press, find }) {
      await escape()
      await press('查看绑定版本')
      await find('dialog', '绑定因子版本').waitFor()
    },
    async results({ escape, tab, press, sees }) {
      await escape()
      await tab('策略回测')
      await press(/^运行参数/)
      await press(/^展开执行阶段与费用/)
      await sees('交易时间线')
    },
    'chart tooltip': ({ showTooltip }) => showTooltip('.research'),
    async 'metric help'({ press, find }) {
      await press('夏普比率说明')
      // `/./` takes a dialog of whatever name, as long as it has one.
      await find('dialog', /./).waitFor()
    },
    async sharing({ escape, press, sees }) {
      await escape()
      await press(/^分享/)
      await sees('撤销链接')
    },
    async symbol({ escape, press, find }) {
      await escape()
      await press(/的行情与成交$/)
      await find('group', '日线行情').waitFor()
    },
    async 'new version'({ escape, press, find }) {
      await escape()
      await press(/保存.*版本/)
      await find('textbox', '版本名称').waitFor()
    },
    async tuning({ escape, tab, find }) {
      await escape()
      await tab('调优历史')
      await find('button', /^查看第 2 组/).waitFor()
    },
    'tooltip of the candidates': ({ showTooltip }) => showTooltip('.comparison-chart'),
    async candidate({ press, find }) {
      await press(/^查看第 2 组/)
      // 交易时间线 already came up in `results`, so the search stays inside the dialog to be sure of
      // the candidate's own.
      await find('dialog', '候选运行详情').getByText('交易时间线').first().waitFor()
    },
    async versions({ escape, tab, sees }) {
      await escape()
      await tab('版本历史')
      await sees('回退至此版本')
    },
    async version({ press, find }) {
      // This would match V10 as well; `find` takes the first match in the document.
      await press(/^查看 V1/)
      await find('dialog', /./).waitFor()
    },
  },
}

const factors: Tour = {
  name: 'the factors',
  start: signedInAt('section=factors'),
  views: {
    library: ({ sees }) => sees(SampleFactors.momentum.title),
    async settings({ press, tab, sees }) {
      await press(`打开因子 ${SampleFactors.momentum.title}`)
      await tab('参数设置')
      await sees('调仓周期')
    },
    async analysis({ tab, find }) {
      await tab('因子分析')
      await find('group', '3D 分组累计收益').waitFor()
    },
    async 'list of runs'({ find }) {
      await find('combobox', '历史运行').click()
      // The list stays open, for the next view picks the failed run from it.
      await find('option', /失败/).waitFor()
    },
    async 'failed run'({ page, find }) {
      await find('option', /失败/).click()
      // `analysis` waited for this same group, so its going shows that the choice took effect.
      // `hidden` also holds once the element has left the document.
      await page.getByRole('group', { name: '3D 分组累计收益' }).waitFor({ state: 'hidden' })
    },
    async versions({ tab, sees }) {
      await tab('版本历史')
      await sees('回退至此版本')
    },
  },
}

export const ResearchTours = [strategies, factors]
