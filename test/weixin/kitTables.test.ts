/*
 * Follows a grid link in the kit build, then picks a stock by name and waits for the selection
 * line.
 */
import { it } from 'vitest'
import { openWeixinKit } from '@test/harness/weixin'

it('shows tables and details, and selects a symbol once', async () => {
  const mp = await openWeixinKit()
  await mp.waitForText('计费 · 人民币金额')
  await mp.tap('.grid__link')
  await mp.tapText('贵州茅台')
  await mp.waitForText('已选标的：600000.SH、600519.SH。')
})
