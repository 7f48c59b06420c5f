/** The rules of the open list. Rows have one fixed height, so where a row lies is known without measuring it. */
import type { SelectOption } from '../popupSlots'

export const ROW_HEIGHT = 32
const SEARCH_HEIGHT = 42
/** Border and padding, top and bottom together. */
const INNER_SPACING = 10
const EMPTY_HEIGHT = 40

type MoveKey = 'ArrowDown' | 'ArrowUp' | 'Home' | 'End'

/** A wish to see a row. Each wish is a new record, so the same row can be asked for twice. */
export interface RowReveal {
  index: number
  align: 'centre' | 'nearest'
}

export const listIdOf = (requestId: string) => `${requestId}-list`
export const optionIdOf = (requestId: string, index: number) => `${requestId}-option-${index}`

export function filterOptions(options: readonly SelectOption[], search: string): readonly SelectOption[] {
  const wanted = search.trim().toLocaleLowerCase()
  if (!wanted) return options
  return options.filter(option => `${option.label} ${option.searchText ?? ''}`.toLocaleLowerCase().includes(wanted))
}

export function wantedMenuHeight(rowCount: number, searchable: boolean): number {
  return Math.max(EMPTY_HEIGHT, ROW_HEIGHT * rowCount + INNER_SPACING) + (searchable ? SEARCH_HEIGHT : 0)
}

export function listHeightIn(menuHeight: number, searchable: boolean): number {
  return Math.max(1, menuHeight - INNER_SPACING - (searchable ? SEARCH_HEIGHT : 0))
}

/** The index that a key moves the highlight to. It skips disabled options and wraps around. */
export function movedHighlight(options: readonly SelectOption[], highlighted: number, key: MoveKey): number {
  const enabled = options.flatMap((option, index) => (option.disabled ? [] : [index]))
  const count = enabled.length
  if (count === 0) return 0
  const position = enabled.indexOf(highlighted)
  const targets = { Home: 0, End: count - 1, ArrowDown: position + 1, ArrowUp: position - 1 }
  return enabled[(targets[key] + count) % count]
}

export function scrollTopShowing({ index, align }: RowReveal, scrollTop: number, listHeight: number): number {
  const rowAtTop = index * ROW_HEIGHT
  const rowAtBottom = rowAtTop + ROW_HEIGHT - listHeight
  const wanted = align === 'centre' ? (rowAtTop + rowAtBottom) / 2 : scrollTop
  return Math.max(0, Math.min(rowAtTop, Math.max(rowAtBottom, wanted)))
}
