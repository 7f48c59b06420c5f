import { ref, type ExtractPropTypes, type PropType } from 'vue'

/** The properties of AppResizeHandle, shared by its web and its non-web form. */
export const resizeHandleProps = {
  /** A "vertical" bar is dragged sideways and changes a width; a "horizontal" one changes a height. */
  orientation: { type: String as PropType<'vertical' | 'horizontal'>, default: 'vertical' },
  label: { type: String, required: true },
  /** The size in px from which a drag starts. */
  value: { type: Number, required: true },
  /** The bounds are announced, not enforced: what lies beyond them is the parent's to decide. */
  minimum: { type: Number, required: true },
  maximum: { type: Number, required: true },
  /** Inert: no role, no focus, no events. */
  disabled: Boolean,
} as const

/** A key pressed on the handle. The parent prevents the default of those it uses. */
export interface ResizeKeyEvent {
  key: string
  preventDefault(): void
}

export type ResizeHandleEvents = {
  /** The size the drag asks for: the value at its start plus the way travelled, not limited. */
  move: [size: number]
  /** A drag has ended. Keys and double clicks are over at once and send none. */
  finish: []
  step: [event: ResizeKeyEvent]
  /** A double click. */
  restore: []
}

interface Point {
  clientX?: number
  clientY?: number
  pageX?: number
  pageY?: number
}

export function useResizeDrag(
  props: ExtractPropTypes<typeof resizeHandleProps>,
  report: { move(size: number): void; finish(): void },
) {
  const isDragging = ref(false)
  let origin = { position: 0, size: 0 }

  function positionOf(point?: Point): number | undefined {
    const isVertical = props.orientation === 'vertical'
    const candidates = isVertical ? [point?.clientX, point?.pageX] : [point?.clientY, point?.pageY]
    return candidates.find(Number.isFinite)
  }

  /** Whether a drag began. */
  function startDrag(point?: Point): boolean {
    const position = positionOf(point)
    if (props.disabled || isDragging.value || position === undefined) return false
    origin = { position, size: props.value }
    isDragging.value = true
    return true
  }

  function moveDrag(point?: Point) {
    const position = positionOf(point)
    if (isDragging.value && position !== undefined) report.move(origin.size + position - origin.position)
  }

  function endDrag() {
    if (!isDragging.value) return
    isDragging.value = false
    report.finish()
  }

  return { isDragging, startDrag, moveDrag, endDrag }
}
