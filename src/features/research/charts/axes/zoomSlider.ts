import { zoomEntries, type Chart } from '../chartOption'

const TOLERANCE_PERCENT = 1e-6

export const zoomOf = (chart: Chart, sliderId: string) => zoomEntries(chart).find(({ id }) => id === sliderId) ?? {}

/** Moves the slider's window, unless it is there already. */
export function moveZoom(chart: Chart, sliderId: string, current: readonly number[], [start, end]: readonly number[]) {
  if (Math.max(Math.abs(start - current[0]), Math.abs(end - current[1])) <= TOLERANCE_PERCENT) return
  // Silent, or the zoom listener that asked for this would be called again.
  chart.dispatchAction({ type: 'dataZoom', dataZoomId: sliderId, start, end }, { silent: true })
}
