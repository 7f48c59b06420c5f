/** What the drawer says about the candle under the pointer. */
import { NO_VALUE } from '@/utils/text'
import { recordsIn, type UnknownRecord } from '@/utils/values'
import { formatVolume, volumeReadout, type VolumeReadoutModel } from '../../charts/kline/volumeReadout'
import type { ChartReadoutItem } from '../../charts/readouts/readoutItem'
import { ResearchChartColors } from '../../results/format/colors'
import { priceText } from '../../results/format/numberText'
import { beijingDay } from '../../results/format/researchTime'

export function barFigures(bar: UnknownRecord, decimals: number): { label: string; value: string }[] {
  const price = (label: string, value: unknown) => ({ label, value: priceText(value, decimals) })
  return [
    { label: '日期', value: beijingDay(bar.timestamp) || NO_VALUE },
    price('开盘', bar.open),
    price('最高', bar.high),
    price('最低', bar.low),
    price('收盘', bar.close),
    { label: '成交量', value: formatVolume(bar.volume) },
  ]
}

export function volumeItems(model: VolumeReadoutModel | undefined, index: number): ChartReadoutItem[] {
  if (!model || index < 0 || index >= model.volumes.length) return []
  const { textStyle } = model.layout
  const rich = { ...textStyle?.rich, volume: { color: model.volumeColors[index] ?? ResearchChartColors.flat } }
  return [{ ...model.layout, text: volumeReadout(model, index), textStyle: { ...textStyle, rich } }]
}

/** The bar that the chart's axis pointer is on. The library names it by index, or by the text of its day. */
export function pointedBar(axesInfo: UnknownRecord[], bars: UnknownRecord[]): number | undefined {
  const isBar = (index: unknown): index is number => typeof index === 'number' && index in bars
  const axes = axesInfo.filter(({ axisDim }) => axisDim === 'x')
  const entries = axes.flatMap(axis => recordsIn(axis.seriesDataIndices))
  const entry = entries.find(each => each.seriesIndex === 0) ?? entries.find(each => typeof each.dataIndex === 'number')
  if (entry && isBar(entry.dataIndex)) return entry.dataIndex

  const value = (axes.find(({ axisIndex }) => axisIndex === 0) ?? axes[0])?.value
  const day = typeof value === 'string' && beijingDay(value)
  const index = day ? bars.findIndex(bar => beijingDay(bar.timestamp) === day) : value
  return isBar(index) ? index : undefined
}
