// What workspaces start with. Every figure is invented.
import { chartBytes } from '../../conversation/scripts/chartImage'
import { DAY_MS } from '../../core/time'
import type { FileTree } from '../fileTree'
import { sampleDocx, samplePdf } from './documents'

const SAMPLE_NOTICE = '以上为本地示例数据，不构成投资建议。'

/**
 * The name and description lines are what the skill search reads back, so each must stay on one
 * line of its own.
 */
function skill(name: string, description: string, steps: string[]): string {
  const list = steps.map((step, index) => `${index + 1}. ${step}`).join('\n')
  return `---\nname: ${name}\ndescription: ${description}\n---\n\n# ${name}\n\n${list}\n`
}

/** A row for each series and each weekday of eight weeks. */
function dailyPrices(header: string, firstPrices: Record<string, number>): string {
  // Starts on a Monday and counts in UTC, so neither the weekday test nor the printed date depends
  // on the server's time zone.
  const days = Array.from({ length: 56 }, (_, index) => new Date(Date.UTC(2025, 2, 3) + index * DAY_MS))
  // Saturday is 6 and Sunday 0, both 0 modulo 6. That leaves 40 of the 56 days, and step counts
  // just those, so weekends leave no gap in the curve.
  const rows = days
    .filter(day => day.getUTCDay() % 6 !== 0)
    .flatMap((day, step) =>
      Object.entries(firstPrices).map(([name, first], series) => {
        // A slow rise with a wave of 2 percent, shifted for each series. The first series opens at
        // exactly its first price: 4620 gives 4620.00, with an amount of 320 + 140 = 460.0.
        const close = first * (1 + 0.0012 * step + 0.02 * Math.sin(step / 4 + series))
        const amount = 320 + 140 * Math.cos(step / 3 + series)
        return [day.toISOString().slice(0, 10), name, close.toFixed(2), amount.toFixed(1)].join(',')
      }),
    )
  return `${[header, ...rows].join('\n')}\n`
}

const StarterFiles = {
  'AGENTS.md':
    '# 工作区说明\n\n- 回答使用简体中文，先给结论，再给依据。\n- 生成的文件放在 `artifacts/` 下，按日期分目录。\n',
  'Skills/MirtSkills/选股/SKILL.md': skill('选股助手', '按质量、估值和动量筛选股票，并说明入选理由', [
    '确认股票池和调仓频率。',
    '剔除 ST 与上市不足一年的股票。',
    '按指标打分，列出前二十名。',
  ]),
  'Skills/MirtSkills/财报解读/SKILL.md': skill('财报解读', '提取定期报告的要点、异常科目与风险提示', [
    '对比收入、利润与经营现金流的增速。',
    '找出变动最大的科目，并查看附注。',
  ]),
}

/**
 * The header of industry_daily.csv names the columns that rotation.py in the research folder
 * pivots on.
 */
const SampleFiles = {
  'Skills/CustomSkills/我的技能/SKILL.md': skill('我的技能', '按我的格式整理每周复盘', [
    '先写指数和成交额。',
    '再写持仓的得失，最后写下周计划。',
  ]),
  'knowledge/投资原则.md':
    '# 投资原则\n\n1. 单一行业不超过组合的 **30%**。\n2. 先写下卖出的条件，再买入。\n3. 回测必须计入佣金和滑点。\n',
  'data/industry_daily.csv': dailyPrices('date,industry,close,amount', {
    电子: 4620,
    通信: 2890,
    银行: 3915,
    煤炭: 2540,
  }),
  '数据/行情.csv': dailyPrices('日期,名称,收盘价,成交额（亿元）', { 沪深300: 3890, 中证500: 5860 }),
  '报告/年报.pdf': samplePdf([
    '示例股份 2024 年年度报告摘要',
    '营业收入 186.4 亿元，同比增长 12.3%。',
    '归母净利润 21.7 亿元，同比增长 9.8%。',
    '经营活动现金流量净额 26.1 亿元。',
    SAMPLE_NOTICE,
  ]),
  '报告/行业轮动纪要.docx': sampleDocx([
    '行业轮动讨论纪要',
    '电子成交额占比接近三年高点，拥挤度回落前不追高。',
    '下月超配通信和有色金属，低配煤炭。',
    SAMPLE_NOTICE,
  ]),
  '报告/净值曲线.png': chartBytes,
}

export function fillWorkspace(files: FileTree, withSamples: boolean): void {
  // Made by name, since a directory such as uploads may hold no file yet.
  for (const path of ['Skills/CustomSkills', 'artifacts', 'knowledge', 'uploads']) files.makeDirectory(path)
  for (const [path, content] of Object.entries({ ...StarterFiles, ...(withSamples ? SampleFiles : {}) })) {
    files.write(path, content)
  }
}
