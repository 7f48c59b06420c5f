import { ignore } from '@/utils/attempt'
import { noteClick, notePress } from './strayPress'

// A mouse presses neighbours that lie closer together than a finger could, and a browser can tell what lies where.
const pressableOf = (element: Element | null) => element?.closest('button') ?? element

document.addEventListener(
  'pointerdown',
  ({ target, isPrimary, button, clientX: x, clientY: y, timeStamp: at }) => {
    if (!isPrimary || button !== 0) return
    const pressed = pressableOf(target as Element)
    notePress({ x, y, at, isUnchanged: () => pressableOf(document.elementFromPoint(x, y)) === pressed })
  },
  true,
)
document.addEventListener('click', noteClick, true)

/** The document has heard of it already. */
export const noteTouch = ignore
