/*
 * Opens the web and the native build in WebKit and checks that section after section lays out
 * without faults, then that a file picked on the web shows up in the composer. One app walks
 * through all the sections, so each step starts where the last one ended. Without WebKit the tests
 * are skipped.
 */
import { SampleFactors, SampleStrategies } from '@gateway/research/samples'
import { SampleAccounts } from '@gateway/simulation/samples'
import { MAIN_ROUTE } from '@test/harness/builds'
import { layoutFaults } from '@test/harness/layoutFaults'
import { openSafari } from '@test/harness/safari'
import { describe, expect, it } from 'vitest'
import { inProject } from '../../tools/project'
import { hasWebkit } from '../../tools/webkit.mjs'

/** What the phone's drawer leads to, and what shows there once it has loaded. */
const SECTIONS = [
  ['因子库', SampleFactors.momentum.title],
  ['策略库', SampleStrategies.bound.title],
  ['行情', '浦发银行'],
  ['定时任务', '工作日盘前简报'],
  ['通知中心', '会话运行扣费'],
  ['个人中心', '累计算力消耗（最近一年）'],
  ['今日盘面', '画出近一年的走势'],
  ['仿真盘', '共 3 个仿真盘'],
]

describe.skipIf(!hasWebkit())("in Safari's engine", () => {
  it.each(['web', 'native'] as const)('every section fits a phone: %s', { timeout: 400_000 }, async build => {
    const storage = { 'mirt.ios.privacy-policy.version': 1 }
    const app = await openSafari({ build, signedIn: true, storage, route: `${MAIN_ROUTE}?section=files` })
    async function fits(text: string) {
      await app.sees(text)
      // Polled, because the layout may still be moving when the text appears; the message tells
      // which section failed.
      await expect.poll(() => layoutFaults(app), { message: text, timeout: 60_000 }).toEqual([])
    }

    await fits('AGENTS.md')
    for (const [section, text] of SECTIONS) {
      await app.press('打开导航')
      await app.press(section)
      await fits(text)
    }
    // The walk ends in 仿真盘, the last of `SECTIONS`, and this account is pressed there, so that
    // entry has to stay last.
    await app.press(SampleAccounts.futures.name)
    await fits('开仓均价')
  })

  it('a picked file waits in the composer', { timeout: 400_000 }, async () => {
    const app = await openSafari({ build: 'web', signedIn: true, route: MAIN_ROUTE })
    await app.pick('添加文件', inProject('README.md'))
    await app.sees('README.md')
    await expect.poll(() => layoutFaults(app)).toEqual([])
  })
})
