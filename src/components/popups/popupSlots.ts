/**
 * The app shows at most one select list or one calendar. A trigger puts its request into a slot, and the host that
 * the main screen mounts draws it. A slot is only ever replaced as a whole.
 */
import { computed, shallowRef } from 'vue'
import { isDateWithin } from './calendar/dateText'
import type { AnchorRect, PopupViewport } from './placement'

export interface SelectOption<Value = unknown> {
  /** Compared by strict equality. */
  value: Value
  label: string
  disabled?: boolean
  /** Further text that the search matches besides the label. */
  searchText?: string
}

interface PopupRequest {
  /** The element id of the trigger that owns the popup. */
  id: string
  label: string
  anchor: AnchorRect
  viewport: PopupViewport
  /** Called exactly once, when the popup has closed; also ahead of a choice. */
  dismissed(): void
}

export interface SelectPopupRequest extends PopupRequest {
  value: unknown
  options: readonly SelectOption[]
  searchable: boolean
  choose(value: unknown): void
}

export interface CalendarPopupRequest extends PopupRequest {
  /** May be empty or no date at all. */
  value: string
  min?: string
  max?: string
  /** Always a valid date text. */
  today: string
  choose(date: string): void
}

export const selectPopupState = shallowRef<SelectPopupRequest | null>(null)
export const calendarPopupState = shallowRef<CalendarPopupRequest | null>(null)

export const isSelectPopupOpen = computed(() => selectPopupState.value !== null)
export const isCalendarPopupOpen = computed(() => calendarPopupState.value !== null)

function emptySlot(slot: { value: PopupRequest | null }, id?: string) {
  const request = slot.value
  if (!request || (id !== undefined && id !== request.id)) return
  slot.value = null
  request.dismissed()
}

/** With an id, closes the list only when it belongs to that trigger. */
export function closeSelectPopup(id?: string): void {
  emptySlot(selectPopupState, id)
}

/** With an id, closes the calendar only when it belongs to that trigger. */
export function closeCalendarPopup(id?: string): void {
  emptySlot(calendarPopupState, id)
}

export function openSelectPopup(request: SelectPopupRequest): void {
  closeSelectPopup()
  closeCalendarPopup()
  selectPopupState.value = request
}

export function openCalendarPopup(request: CalendarPopupRequest): void {
  closeSelectPopup()
  closeCalendarPopup()
  calendarPopupState.value = request
}

export function updateSelectPopup(id: string, patch: Partial<Omit<SelectPopupRequest, 'id'>>): void {
  const request = selectPopupState.value
  if (request?.id === id) selectPopupState.value = { ...request, ...patch }
}

export function findEnabledOption<Value>(options: readonly SelectOption<Value>[], value: unknown) {
  return options.find(option => option.value === value && !option.disabled)
}

export function chooseSelectOption(id: string, value: unknown): void {
  const request = selectPopupState.value
  if (request?.id !== id || !findEnabledOption(request.options, value)) return
  closeSelectPopup(id)
  request.choose(value)
}

/** The empty text clears the date. */
export function chooseCalendarDate(id: string, date: string): void {
  const request = calendarPopupState.value
  if (request?.id !== id) return
  const isAllowed = date === '' || isDateWithin(date, request)
  if (!isAllowed) return
  closeCalendarPopup(id)
  request.choose(date)
}
