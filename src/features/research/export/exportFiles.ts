/** Reads what a file needs from the gateway, and builds it. */
import { GatewayApi } from '@/services/api/gatewayApi'
import type { ResearchAssetKind, ResearchRun } from '@/services/api/records/research'
import type { IsWanted } from '@/stores/requestGuard'
import { encodeUtf8 } from '@/utils/utf8'
import { strategyEquityCharts } from '../charts/equity/reportChart'
import { researchApiOf } from '../kinds'
import { factorReportCharts, type ReportChart } from '../results/factor/reportCharts'
import { groupReturnSurface } from '../results/factor/returnSurface'
import { hasAttemptFields, runKey } from '../results/runIdentity'
import { isTerminalResearchStatus } from '../results/runStatus'
import { reportFileName } from './fileNames'
import { buildResearchPdf } from './pdf/researchPdf'
import { fetchAllResultRows } from './records/allResultRows'
import { buildRecordsFile, type RecordField } from './records/recordsFile'

/**
 * What to export, and a way to ask whether the result is still wanted, for use after a wait.
 */
export interface ExportJob {
  kind: ResearchAssetKind
  title: string
  run: ResearchRun
  isWanted: IsWanted
}

export interface ExportFile {
  name: string
  mediaType: string
  bytes: Uint8Array
}

/**
 * The surface chart has no series of its own, since the PDF writer goes by `surface` first.
 * Without a surface the flat charts stand alone.
 */
function factorCharts({ return_chart, ic_charts }: ResearchRun): ReportChart[] {
  const charts = [...factorReportCharts(return_chart, 'return_chart'), ...factorReportCharts(ic_charts)]
  const surface = groupReturnSurface(return_chart)
  return surface ? [...charts, { title: '3D 分组累计收益', dates: surface.dates, series: [], surface }] : charts
}

async function readStrategyCharts(run: ResearchRun): Promise<ReportChart[]> {
  const charts = strategyEquityCharts(await GatewayApi.strategies.chart(run.id), run)
  return charts.map(({ key, option }) => ({ title: key, dates: option.xAxis.data, series: option.series }))
}

/** Nothing when the job was abandoned meanwhile. */
export async function makeReportFile({ kind, title, run, isWanted }: ExportJob): Promise<ExportFile | undefined> {
  // Reads the run again, so the report shows the gateway's record and not the possibly partial one
  // in the job: an id alone is enough to export a factor analysis.
  const detail = await researchApiOf(kind).runDetail(run.id)
  if (!isWanted()) return undefined
  // A run without attempt fields can only be compared by id. With them the keys must agree as
  // well, or the report would show another attempt than the one on screen.
  if (detail.id !== run.id || (hasAttemptFields(run) && runKey(detail) !== runKey(run))) {
    throw new Error('报告运行归属或重试批次不匹配，请重试')
  }

  const charts = kind === 'factor' ? factorCharts(detail) : await readStrategyCharts(detail)
  // Strategy charts need a second request, during which the run may have been switched, so the
  // question is asked again before the PDF is built.
  if (!isWanted()) return undefined
  const bytes = buildResearchPdf(title, detail, charts, kind)
  return { name: reportFileName(kind, run.id, 'pdf'), mediaType: 'application/pdf', bytes }
}

export async function makeRecordsFile({ run, isWanted }: ExportJob, field: RecordField): Promise<ExportFile> {
  // Goes by the status in the job, without asking the gateway again. The caller has to pass a
  // current run.
  if (!isTerminalResearchStatus(run.status)) throw new Error('请等待回测结束后导出完整记录')
  const readPage = (offset: number, limit: number) => GatewayApi.strategies.result(run.id, field, offset, limit)
  const rows = await fetchAllResultRows(run.id, field, readPage, isWanted)
  if (rows.length === 0) throw new Error('本次回测没有可下载的记录')

  const { name, text } = buildRecordsFile(run, field, rows)
  // Logs are plain text, the other fields CSV. The bytes are UTF-8 in both cases, as the media
  // type says.
  return { name, mediaType: `text/${field === 'logs' ? 'plain' : 'csv'};charset=utf-8`, bytes: encodeUtf8(text) }
}
