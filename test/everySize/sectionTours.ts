/*
 * Walks through paper trading, the market, the schedules and the account centre. Each tour starts
 * signed in at a section of its own, named in the query of the route. Its views then follow one
 * another in a single app, so a dialog or detail opened by one is what the next works in or has to
 * leave.
 */
import { SampleAccounts } from '@gateway/simulation/samples'
import { signedInAt, type Tour } from './visitor'

const paperTrading: Tour = {
  name: 'paper trading',
  start: signedInAt('section=trading'),
  views: {
    accounts: ({ sees }) => sees('共 3 个仿真盘'),
    async editor({ press, find }) {
      await press('新建')
      await find('textbox', '仿真盘名称').waitFor()
    },
    async positions({ press, sees }) {
      await press('取消')
      // A regular expression may match a part of the button's name, where a string has to match
      // all of it. Characters special to a pattern would be read as such.
      await press(new RegExp(SampleAccounts.futures.name))
      await sees('开仓均价')
    },
    'chart tooltip': ({ showTooltip }) => showTooltip('.simulation'),
    async explanation({ press, sees }) {
      await press('最大回撤说明')
      await sees('历史峰值')
    },
    async orders({ escape, tab, find }) {
      await escape()
      await tab(/^下单记录/)
      await find('combobox', '订单状态').waitFor()
    },
    async log({ tab, find }) {
      await tab('日志')
      await find('list', '运行日志').waitFor()
    },
    async source({ tab, sees }) {
      await tab('策略源码')
      await sees('STRATEGY_PARAMS')
    },
    async performance({ tab, find }) {
      await tab('绩效分析')
      await find('button', /查看指标说明$/).waitFor()
    },
  },
}

const market: Tour = {
  name: 'the market',
  start: signedInAt('section=market'),
  views: {
    list: ({ sees }) => sees('浦发银行'),
    async stock({ page, press, sees }) {
      await press(/^浦发银行/)
      // `waitFor` fails when its locator matches several elements, so this counts on a single
      // ready chart.
      await page.locator('.chart-canvas[data-status=ready]').waitFor()
      await press('日K')
      // Waits for the figure and not just its label: `DEA: -0.12` matches, `DEA: --` does not.
      await sees(/^DEA: -?\d/)
    },
    async funds({ tab }) {
      // Waits for nothing itself; the sweep calls `settle` before it checks the view.
      await tab('资金')
    },
    async 'whole quote'({ press, sees }) {
      await press(/^展开完整报价/)
      await sees('股息率')
    },
    async future({ page, pressOnPhone, find, press }) {
      await press(/^收起报价详情/)
      await pressOnPhone('返回标的列表')
      await find('radio', '期货').click()
      // Searched inside the list, where just one button may begin with 螺纹钢, since no `first` picks
      // among several.
      await find('group', '标的列表')
        .getByRole('button', { name: /^螺纹钢/ })
        .click()
      await page.locator('.chart-canvas[data-status=ready]').waitFor()
    },
  },
}

const schedules: Tour = {
  name: 'the schedules',
  start: signedInAt('section=schedules'),
  views: {
    tasks: ({ sees }) => sees('工作日盘前简报'),
    async form({ press, find, sees }) {
      await press('编辑')
      await find('radio', 'IM 通讯').click()
      await find('checkbox', /^飞书/).click()
      await press('预览')
      // Waits for text that begins with `3. `, so two entries in the preview are not enough.
      await sees(/^3\. /)
    },
    async occurrences({ escape, tab, sees }) {
      await escape()
      await tab('执行记录')
      await sees('重试投递')
    },
  },
}

const account: Tour = {
  name: 'the account centre',
  start: signedInAt('section=profile'),
  views: {
    profile: ({ sees }) => sees('累计算力消耗（最近一年）'),
    async 'range of dates'({ press, sees }) {
      await press(/账单日期范围/)
      await sees('应用日期')
    },
    async bill({ find, press, sees }) {
      // Works in the dialog that the view before left open.
      await find('dialog', '选择账单日期范围').getByRole('button', { name: '全部日期' }).click()
      await press(/^策略参数调优/)
      await press(/^候选 1/)
      await sees('子运行：bt_c1')
    },
    async notifications({ escape, pressOnPhone, press, sees }) {
      await escape()
      await pressOnPhone('打开导航')
      await press(/^通知中心/)
      await sees('会话运行扣费')
    },
  },
}

export const SectionTours = [paperTrading, market, schedules, account]
