import type { PainterBase } from 'zrender/lib/PainterBase.js'
import { weixinPixelRatio } from '@/platform/pictures/canvasPen'
import { isWeixinPlatform } from '@/platform/probes'
import type { Chart } from '../chartOption'
import type { BoxSize } from './useChartBox'

interface CanvasPainter extends PainterBase {
  dpr: number
  getLayers(): Record<string, { dpr: number; initContext(): void; resize(width: number, height: number): void }>
}

/** The library keeps the ratio that a chart began with, but the mini-program allows a larger canvas only a lower one. */
function fitPixelRatio(chart: Chart, size: BoxSize) {
  const painter = chart.getZr().painter as CanvasPainter
  const ratio = weixinPixelRatio(size)
  painter.dpr = ratio
  for (const layer of Object.values(painter.getLayers())) {
    layer.dpr = ratio
    layer.initContext()
    layer.resize(size.width, size.height)
  }
}

export function resizeChart(chart: Chart, size: BoxSize): void {
  if (isWeixinPlatform()) fitPixelRatio(chart, size)
  chart.resize(size)
}
