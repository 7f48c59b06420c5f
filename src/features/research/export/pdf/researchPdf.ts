/*
 * Turns a run and its charts into the bytes of a PDF: text lines first, then the charts in the
 * given order. They share one `PdfPages`, whose `y` tells each writer where to go on.
 */
import type { ResearchAssetKind, ResearchRun } from '@/services/api/records/research'
import type { ReportChart } from '../../results/factor/reportCharts'
import { writeChart } from './pdfChart'
import { pdfFile } from './pdfFile'
import { PdfPages } from './pdfPages'
import { writeSurface } from './pdfSurface'
import { reportLines } from './reportLines'

/** The same arguments always give the same bytes. */
export function buildResearchPdf(
  title: string,
  run: ResearchRun,
  charts: readonly ReportChart[],
  kind: ResearchAssetKind = run.factor_id ? 'factor' : 'strategy',
): Uint8Array {
  const pages = new PdfPages(title)
  for (const line of reportLines(kind, run)) pages.writeLine(line)
  for (const chart of charts) {
    if (chart.surface) writeSurface(pages, chart.title, chart.surface)
    else writeChart(pages, chart)
  }
  // The streams are taken last, since page numbers need the final page count.
  return pdfFile(pages.streams())
}
