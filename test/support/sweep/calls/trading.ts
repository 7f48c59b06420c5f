/*
 * Builds the sweep rows for simulation accounts: one table for the figures an account shows,
 * another for the actions taken on it. The section decides which sample account is open, and with
 * it whether starting or stopping is on offer. Figure rows go through a helper that supplies the
 * stopped account and the replies it may accept. Action rows share fragments for the editor, for
 * creating an account and for downloads, and are judged by a notice, an opened document or the
 * buttons offered.
 */
import type { Gateway } from '@gateway/index'
import { SampleAccounts } from '@gateway/simulation/samples'
import { h } from 'vue'
import NextSimulationPage from '@/features/simulation/NextSimulationPage.vue'
import { comeBack } from '@test/support/pageHooks'
import { useDownloads, useNativeFiles } from '../../fakeFiles'
import { platform } from '../../fakePlatform'
import type { Screen } from '../screen'
import type { SweptCall } from '../sweep'
import { ANY_CONTENT, hasNoMessage, offers, press, shows } from './steps'

const ACCOUNTS = 'simulation-accounts'
const ACCOUNT = `${ACCOUNTS}/:id`
const NAME = '我的新账户'

/**
 * Returns a render function, so the page is created when the row is run and not when the table is
 * built.
 */
const sectionOn = (account: { id: string }) => () => h(NextSimulationPage, { initialAccountId: account.id })
/** No poll reads the figures of a stopped account behind the test's back. */
const stopped = sectionOn(SampleAccounts.stocks)
/**
 * Used where the account must already run: restarting, stopping and the offer of a newer strategy
 * version.
 */
const running = sectionOn(SampleAccounts.futures)
const empty = sectionOn(SampleAccounts.legacy)

/**
 * More than one row is needed, so a lone row, such as a table's header, does not count as data.
 */
const hasRows = (screen: Screen) => screen.all('.trading-panel [role=row], .trading-panel [role=listitem]').length > 1
/**
 * Compares the first notice exactly. With no notice rendered, the optional chain gives undefined
 * and the check is false.
 */
const isTold = (notice: string) => (screen: Screen) => screen.all('.simulation__notice')[0]?.text() === notice

/** An account that has never run answers with nothing. */
const resource = (name: string, row: Omit<SweptCall, 'call'>): SweptCall => ({
  call: `GET ${ACCOUNT}/${name}`,
  section: stopped,
  accepts: ['null', '{}'],
  isDamaged: true,
  ...row,
})

/**
 * Fields passed to resource are spread last, so they override its defaults: the performance and
 * order-count rows turn isDamaged off this way. Some resources have two rows, since they are read
 * both on opening and from a tab.
 */
export const accountFigureCalls = (gateway: Gateway): SweptCall[] => [
  { call: `GET ${ACCOUNTS}`, section: empty, isDone: shows('共 3 个仿真盘') },
  { call: `GET ${ACCOUNT}`, section: stopped, isDone: offers('启动') },
  resource('funds', { isDone: screen => /\d/.test(screen.all('.equity__value')[0].text()) }),
  resource('positions', { isDone: offers(/^持仓 \d/) }),
  resource('curves/minute', { isDone: screen => screen.all('.minute-chart').length, isCharted: true }),
  resource('performance', { isDone: shows('日终结算'), isDamaged: false }),
  resource('orders', {
    name: 'their number',
    told: 'nothing',
    again: comeBack,
    isDone: offers(/^下单记录 \d/),
    isDamaged: false,
  }),
  resource('orders', { act: press(/^下单记录/), isDone: hasRows }),
  resource('trades', { act: press(/^成交记录/), isDone: hasRows }),
  resource('logs', { act: press('日志'), isDone: hasRows }),
  resource('performance', { name: 'in its tab', act: press('绩效分析'), isDone: shows('月度收益'), isCharted: true }),
  resource('reports/daily', { act: press('绩效分析'), isDone: shows(/每日绩效明细\s*共 [1-9]/) }),
  resource('performance/calendar', {
    link() {
      const { id } = SampleAccounts.stocks
      // Copies the account's performance and empties just its daily list, so the days in the
      // calendar cannot come from there.
      gateway.simulation.override(id, 'performance', { ...gateway.simulation.read(id, 'performance'), daily: [] })
    },
    act: press('绩效分析'),
    isDone: screen => screen.all('.calendar').length,
  }),
  {
    call: 'GET strategies/:id/versions',
    name: 'for the offer of a newer one',
    section: running,
    told: 'nothing',
    again: comeBack,
    isDone: shows('有新版本'),
    accepts: ['{}'],
    isDamaged: false,
  },
]

/**
 * Takes the button's label because the same name field serves both creating and editing an
 * account.
 */
const nameAccount = (button: string) => async (screen: Screen) => {
  await screen.press(button)
  await screen.type('仿真盘名称', NAME)
}

async function chooseStrategy(screen: Screen) {
  await screen.press('绑定策略')
  // The option role keeps the press inside the opened list, away from the same name elsewhere on
  // the page.
  await screen.press(/动量选股/, '[role=option]')
}

const editorData = {
  section: empty,
  act: press('新建'),
  again: press('重新读取资料'),
  // The strategy field may be present while an error is still shown, so the absence of messages is
  // required too.
  isDone: (screen: Screen) => screen.has('绑定策略') && hasNoMessage(screen),
}

const newAccount = {
  section: empty,
  // The name comes first because nameAccount also opens the editor; the strategy field is not
  // there before that. Submitting is left to act, whose pattern accepts the create label as well
  // as the one offered after a failure.
  async reach(screen: Screen) {
    await nameAccount('新建')(screen)
    await chooseStrategy(screen)
  },
  act: press(/^(创建仿真盘|重试创建)$/),
  keeps: NAME,
  isDone: isTold('已保存'),
}

const download = {
  // Installs the fake Android files and downloads before the page is used, so that opening a
  // document is recorded.
  link: () => void useDownloads(useNativeFiles('android')),
  section: empty,
  // A download shows nothing on the page, so the row is done once the platform was asked to open a
  // document. The cast exposes the mock's list of calls.
  isDone: () => (platform.uni.openDocument as ReturnType<typeof useDownloads>).mock.calls.length > 0,
  accepts: ANY_CONTENT,
}

/**
 * Kept apart from the exported function, which returns copies with isDamaged set to false on every
 * row; setting it here would have no effect.
 */
const actions: SweptCall[] = [
  { ...download, call: `GET ${ACCOUNT}/logs/download`, reach: press('日志'), act: press('下载日志') },
  { ...download, call: `GET ${ACCOUNT}/reports/daily/download`, act: press('下载日报') },
  {
    ...download,
    call: `GET ${ACCOUNT}/reports/daily/download`,
    name: 'in the performance tab',
    reach: press('绩效分析'),
    act: press('下载日报'),
  },
  { call: `POST ${ACCOUNT}/start`, section: stopped, act: press('启动'), isDone: isTold('已启动') },
  { call: `POST ${ACCOUNT}/restart`, section: running, act: press('重启'), isDone: isTold('已启动') },
  { call: `POST ${ACCOUNT}/stop`, section: running, act: press('停止', '确定'), isDone: isTold('已停止') },
  { call: `DELETE ${ACCOUNT}`, section: stopped, act: press('删除', '确定'), isDone: isTold('已删除') },
  { ...editorData, call: `GET ${ACCOUNTS}/quota` },
  { ...editorData, call: 'GET strategies', accepts: ['{}'] },
  {
    ...editorData,
    call: 'GET strategies/:id/versions',
    reach: nameAccount('新建'),
    act: chooseStrategy,
    keeps: NAME,
    isDone: offers('创建仿真盘'),
    accepts: ['{}'],
  },
  { ...newAccount, call: 'GET strategy-versions/:id' },
  { ...newAccount, call: `POST ${ACCOUNTS}` },
  { ...newAccount, call: `PATCH ${ACCOUNT}`, reach: nameAccount('编辑'), act: press('保存') },
]

/** Of their replies nothing is shown but what other rows read too. */
export const accountActionCalls = (): SweptCall[] => actions.map(row => ({ ...row, isDamaged: false }))
