/*
 * Tours one simulated account from its charts over orders and log to its performance, then renames
 * it. Text on the page is awaited directly, while chart labels are searched in the recorded canvas
 * calls.
 */
import { SampleAccounts } from '@gateway/simulation/samples'
import { MAIN_ROUTE } from '@test/harness/builds'
import { openWeixin } from '@test/harness/weixin'
import { expect, it } from 'vitest'

it('opens an account with its charts and its log, and renames it', async () => {
  const { id, name } = SampleAccounts.stocks
  const mp = await openWeixin({ route: `${MAIN_ROUTE}?section=trading&account_id=${id}`, signedIn: true })
  const drawn = (label: RegExp) =>
    mp.waitFor(`${label} on a canvas`, () =>
      mp.canvasCalls.some(([call, text]) => call === 'fillText' && label.test(String(text))),
    )
  const tapTab = (label: string) => mp.tap(mp.findAll('.trading-tab').find(tab => tab.textContent?.includes(label))!)

  await mp.waitForText('权益 ÷ 本金')
  await mp.waitForText('持仓成本')
  // Matches a time label from 09:30 to 09:39.
  await drawn(/^09:3\d$/)
  await tapTab('下单记录')
  await mp.waitForText('委托数量')
  // Written while another tab is open, so the log tab has to show a line that is newer than the
  // page.
  mp.gateway.simulation.addLog(id, '手动写入的一行')
  await tapTab('日志')
  await mp.waitForText('手动写入的一行')

  await mp.tapText('绩效分析')
  await drawn(/^\d\d-\d\d$/)

  await mp.tapText('编辑')
  await mp.type(await mp.findByLabel('仿真盘名称'), `${name}二号`)
  // Typing comes first, then the wait for the version list; saving starts only when its loading
  // text is gone.
  await mp.waitFor('the versions', () => mp.text().includes('v1 · ') && !mp.text().includes('正在读取'))
  await mp.tapText('保存')
  await mp.waitForText('已保存')
  await expect.poll(() => mp.findAll('.account-header__title')[0].textContent).toBe(`${name}二号`)
})
