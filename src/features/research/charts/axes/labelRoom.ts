import { textEms } from '@/platform/pictures/textWidth'

const GAP_PX = 8
/** Of a label of 10 px at the largest font size. */
const FONT_PX = 12.25
/** The charting library's own. */
const FONT_FAMILY = 'sans-serif'

/** What these labels need beside an axis. With less the canvas cuts off their digits and signs. */
export function labelRoom(labels: readonly string[]): number {
  return GAP_PX + Math.ceil(FONT_PX * Math.max(...labels.map(label => textEms(label, FONT_FAMILY))))
}
