/** Labels of a value axis whose values are indexes into a list of dates, with a common start point at index 0. */
import { isFilled, valueText } from '../../results/format/looseValues'
import { normalizeDateLabel } from './dateLabels'
import { clampZoomWindow, indexesInWindow, type ZoomWindow } from './zoomWindow'

const START_LABEL = '起点'
const STEPS_PER_WINDOW = 6
/** So few labels all fit. */
const SHORT_LIST_LENGTH = 12

function indexLabelText(label: unknown): string {
  return normalizeDateLabel(label) ?? valueText(label)
}

export function indexLabelInterval(labels: readonly unknown[], zoom: ZoomWindow): number {
  const [start, end] = clampZoomWindow(zoom)
  return Math.max(1, Math.ceil(((labels.length - 1) * (end - start)) / 100 / STEPS_PER_WINDOW))
}

/** Names both ends of the window, and between them only what keeps clear of the ends. */
export function sparseIndexLabelFormatter(
  labels: readonly unknown[],
  zoom: ZoomWindow,
  startLabel = START_LABEL,
  labelText = indexLabelText,
) {
  const [first, last] = indexesInWindow(zoom, Math.max(0, labels.length - 1))
  const clearance = 2 * indexLabelInterval(labels, zoom)

  function indexAt(value: number): number {
    if (value > first - 1 && value < first) return first
    return value > last && value < last + 1 ? last : Math.round(value)
  }

  return (value: number): string => {
    const index = indexAt(value)
    if (!Number.isFinite(value) || index < first || index > last) return ''
    if (index === 0) return isFilled(labels[1]) ? `${startLabel}\n${labelText(labels[1])}` : startLabel

    const isClearOfEnds = index > Math.max(1, first) + clearance && index < last - clearance
    const isNamed = index === first || index === last || labels.length <= SHORT_LIST_LENGTH || isClearOfEnds
    return isNamed ? labelText(labels[index]) : ''
  }
}
