import { textEms } from '@/platform/pictures/textWidth'

const GAP_PX = 8
/** Labels of 10 px at the largest font size, in the charting library's own font. */
const USUAL_FONT = { size: 12.25, family: 'sans-serif' }

/** What these labels need beside an axis. With less the canvas cuts off their digits and signs. */
export function labelRoom(labels: readonly string[], { size, family } = USUAL_FONT): number {
  return GAP_PX + Math.ceil(size * Math.max(...labels.map(label => textEms(label, family))))
}
