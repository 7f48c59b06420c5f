import { expect, it } from 'vitest'
import { SampleResearch } from '@gateway/research/samples'
import { MAIN_ROUTE } from '@test/harness/builds'
import { accessibilityViolations, openWeb } from '@test/harness/web'
import { pdfPageTexts, readPoster } from '@test/support/exportedFiles'
import { userOf } from '@test/support/webUser'

const { factor_analysis: analysis, strategy_backtest: backtest } = SampleResearch

it.each([
  ['因子分析', analysis.id, `factor_id=${analysis.factor_id}`, 'factor', 'light', '3D分组累计收益'],
  ['策略回测', backtest.id, `strategy_id=${backtest.strategy_id}`, 'backtest', 'dark', '净值曲线'],
])(
  'hands out a %s as a report and as a poster, and takes the link back',
  async (name, runId, query, path, theme, chart) => {
    const route = `${MAIN_ROUTE}?${query}&run_id=${runId}`
    const { page, gateway } = await openWeb({
      route,
      signedIn: true,
      viewport: 'desktop',
      storage: { 'mirt.ui.theme': theme },
    })
    const { download } = userOf(page)

    const report = await download('导出 PDF')
    expect(report.name).toBe(`MIRT-${name}-${runId}.pdf`)
    expect((await pdfPageTexts(report.bytes)).join('')).toMatch(new RegExp(`研究报告.*核心指标.*${chart}`))
    await page.getByText('报告已生成，可在工作区 uploads 中再次下载').waitFor()

    await page.getByRole('button', { name: `分享${name}结果` }).click()
    const poster = await download('下载图片')
    await page.getByText('已下载图片').waitFor()
    const link = `http://mirt.localhost/mirt/share/${path}/${gateway.research.shareTokenOf(runId)}`
    expect(await readPoster(page, poster.bytes)).toEqual({ width: 840, height: 950, link })
    expect(await accessibilityViolations(page, '[role=dialog]')).toEqual([])

    await page.getByRole('button', { name: '撤销链接' }).click()
    await page.getByRole('button', { name: '撤销', exact: true }).click()
    await page.getByText(link).waitFor({ state: 'detached' })
    expect(gateway.research.shareTokenOf(runId)).toBeUndefined()
  },
)
