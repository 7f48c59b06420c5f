export interface Segment {
  id: string
  name: string
  disabled?: boolean
}

/** The one tab that the Tab key reaches; -1 when all are disabled. */
export function tabStopIndex(items: readonly Segment[], selectedIndex: number): number {
  return items[selectedIndex]?.disabled ? items.findIndex(item => !item.disabled) : selectedIndex
}

/** The enabled tab that a key pressed on the tab at `from` leads to; nothing for other keys. The arrows wrap around. */
export function indexAfterKey(items: readonly Segment[], from: number, key: string): number | undefined {
  const enabled = items.flatMap((item, index) => (item.disabled ? [] : [index]))
  const position = Math.max(0, enabled.indexOf(from))
  const count = enabled.length

  switch (key) {
    case 'Home':
      return enabled[0]
    case 'End':
      return enabled[count - 1]
    case 'ArrowRight':
      return enabled[(position + 1) % count]
    case 'ArrowLeft':
      return enabled[(position + count - 1) % count]
    default:
      return undefined
  }
}
