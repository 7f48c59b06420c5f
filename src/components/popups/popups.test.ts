// @vitest-environment jsdom
import { config, enableAutoUnmount, flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { platform, usePlatform } from '@test/support/fakePlatform'
import { firePage } from '@test/support/pageHooks'
import { useSidebarCollapsed } from '@/components/layout/useSidebarCollapsed'
import AppCalendarHost from './AppCalendarHost.vue'
import AppSelectHost from './AppSelectHost.vue'
import AppDateInput from './calendar/AppDateInput.vue'
import AppTimeInput from './calendar/AppTimeInput.vue'
import {
  chooseCalendarDate,
  chooseSelectOption,
  isCalendarPopupOpen,
  isSelectPopupOpen,
  selectPopupState,
  calendarPopupState,
} from './popupSlots'
import AppSelect from './select/AppSelect.vue'

/**
 * The second option is disabled, so that tests can try to choose it.
 */
const Options = [
  { value: 1, label: '一' },
  { value: 2, label: '二', disabled: true },
  { value: 3, label: '三', searchText: 'Three' },
]

/**
 * One log for all controls of a test, so that the order of blurs and updates can be checked as
 * well as their number.
 */
let events: string[]
let triggerRect: object | null
let reportKeyboard: (event: { height: number }) => void
/** The app subscribes once, at the stand-in platform of whichever test comes first. */
let reportResize: (event: { size: object }) => void

// The popup slots are module state. Unmounting the triggers closes what they left open, so that no
// popup reaches the next test.
enableAutoUnmount(afterEach)
beforeEach(() => {
  config.global.plugins = [createPinia()]
  events = []
  triggerRect = { left: 20, top: 400, width: 200, height: 44 }
  // Answers in a microtask and reads triggerRect only then, so a test can still change the
  // rectangle between the tap and the answer.
  const measure = (answer: (rect: unknown) => void) => ({ exec: () => queueMicrotask(() => answer(triggerRect)) })
  const query = { in: () => query, select: () => ({ boundingClientRect: measure }) }
  Object.assign(platform.uni, {
    createSelectorQuery: () => query,
    onWindowResize: (listener: typeof reportResize) => (reportResize = listener),
    onKeyboardHeightChange: (listener: typeof reportKeyboard) => (reportKeyboard = listener),
  })
})

/**
 * The update is only logged and never fed back, so modelValue stays as it was until a test sets
 * it.
 */
const listeners = (name: string) => ({
  label: name,
  onBlur: () => events.push(`${name} blur`),
  'onUpdate:modelValue': (value: unknown) => events.push(`${name} update ${value}`),
})

const aSelect = (props = {}): VueWrapper =>
  mount(AppSelect, { props: { ...listeners('select'), modelValue: 1, options: Options, ...props } })
const aDateInput = (props = {}): VueWrapper =>
  mount(AppDateInput, { props: { ...listeners('date'), modelValue: '2024-03-08', ...props } })

/**
 * Flushing lets the measurement answer, after which the popup is open or closed. The control is
 * returned so that presses can be nested.
 */
async function press(control: VueWrapper) {
  await control.get('.trigger__button').trigger('tap')
  await flushPromises()
  return control
}

const resize = (windowWidth: number, windowHeight: number) => reportResize({ size: { windowWidth, windowHeight } })

// Both kinds of popup must close for the same reasons, so they share these tests.
describe.each([
  { name: 'select', aControl: aSelect, Host: AppSelectHost, isOpen: isSelectPopupOpen },
  { name: 'date', aControl: aDateInput, Host: AppCalendarHost, isOpen: isCalendarPopupOpen },
])('the $name popup', ({ name, aControl, Host, isOpen }) => {
  it.each<[string, (control: VueWrapper, host: VueWrapper) => unknown]>([
    ['a second press', press],
    ['a tap beside it', (_, host) => host.get('.popup-backdrop').trigger('tap')],
    ['being disabled', control => control.setProps({ disabled: true })],
    ['being deactivated', control => control.setProps({ active: false })],
    ['the unmount of its trigger', control => control.unmount()],
    ['the unmount of its host', (_, host) => host.unmount()],
    ['the page hiding', () => firePage('hide')],
    ['a sidebar toggle', () => void (useSidebarCollapsed().value = !useSidebarCollapsed().value)],
    ['a new window width', () => resize(500, 844)],
  ])('closes with one blur on %s', async (_, act) => {
    // The host has to be there for the cases that tap its backdrop or unmount it.
    const host = mount(Host)
    const control = await press(aControl())
    expect(isOpen.value).toBe(true)
    await act(control, host)
    // Exactly one blur and no update: closing without a choice leaves the value alone.
    expect([isOpen.value, events]).toEqual([false, [`${name} blur`]])
  })

  it.each<[string, () => unknown]>([
    ['the trigger has no size', () => (triggerRect = { left: 0, top: 0, width: 0, height: 0 })],
    ['the page hides meanwhile', () => firePage('hide')],
  ])('stays closed when %s', async (_, act) => {
    // Not awaited yet, so that the act falls between the tap and the answer of the measurement.
    const pressed = press(aControl())
    act()
    await pressed
    // No blur either, since a popup that never opened has nothing to dismiss.
    expect([isOpen.value, events]).toEqual([false, []])
  })
})

// The trigger at 400 has more room above than below in a window 568 high. The calendar goes up
// until it meets the button's bottom edge plus the margin: 120 + 8 = 128.
it("stays below the mini-program's menu button", async () => {
  usePlatform('weixin')
  Object.assign(platform.uni, {
    getWindowInfo: () => ({ windowWidth: 320, windowHeight: 568 }),
    getMenuButtonBoundingClientRect: () => ({ bottom: 120 }),
  })
  const host = mount(AppCalendarHost)
  await press(aDateInput())
  expect(host.get<HTMLElement>('.calendar').element.style.top).toBe('128px')
})

// Works on the slots alone, without a host. Each opening dismisses the popup before it, and the
// last select is still open, so it has logged no blur.
it('shows one popup at a time, of either kind', async () => {
  await press(aSelect({ ...listeners('first') }))
  await press(aSelect())
  await press(aDateInput())
  expect([isSelectPopupOpen.value, isCalendarPopupOpen.value]).toEqual([false, true])
  await press(aSelect())
  expect([isSelectPopupOpen.value, isCalendarPopupOpen.value]).toEqual([true, false])
  expect(events).toEqual(['first blur', 'select blur', 'date blur'])
})

describe('the select', () => {
  it('takes only an enabled option of the open list', async () => {
    await press(aSelect())
    const { id } = selectPopupState.value!
    // Refused in turn: a disabled option, a text where the value is a number, and the id of
    // another trigger.
    chooseSelectOption(id, 2)
    chooseSelectOption(id, '3')
    chooseSelectOption('another', 3)
    expect(events).toEqual([])
    chooseSelectOption(id, 3)
    // The blur comes first because the slot is emptied before the choice is passed on.
    expect(events).toEqual(['select blur', 'select update 3'])
  })

  it('drops a choice that comes after its list was closed and opened again', async () => {
    const select = await press(aSelect())
    const earlier = selectPopupState.value!
    // The inner press closes the list and the outer one opens it again, under a new request. The
    // earlier request must then be dead, even though the trigger is the same.
    await press(await press(select))
    earlier.choose(3)
    expect(events).toEqual(['select blur'])
  })

  it('follows new options while open, and keeps the highlight', async () => {
    const host = mount(AppSelectHost)
    const select = await press(aSelect({ modelValue: 3 }))
    await select.setProps({ options: [...Options, { value: 4, label: '四' }], modelValue: 4 })
    expect(host.findAll('.option').map(row => row.text())).toEqual(['一', '二', '三', '四'])
    expect(host.get('[aria-selected="true"]').text()).toBe('四')
    // The highlight stays on the third row, index 2, where it stood on opening, although the
    // selected value has moved to the fourth.
    expect(host.get('[role="listbox"]').attributes('aria-activedescendant')).toMatch(/-option-2$/)
  })

  it('moves the highlight without drawing the rows again', async () => {
    const drawn = vi.fn()
    // The updated hook runs on redraws but not on the first drawing, so the rows that appear when
    // the list opens do not count.
    const countDrawings = {
      updated(this: { $options: { name?: string } }) {
        drawn(this.$options.name)
      },
    }
    const host = mount(AppSelectHost, { global: { mixins: [countDrawings] } })
    await press(aSelect())
    document.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowDown' }))
    await flushPromises()
    expect(host.get('.menu__highlight').attributes('style')).toBe('top: 64px;')
    expect(drawn).toHaveBeenCalledWith('AppSelectHost')
    expect(drawn).not.toHaveBeenCalledWith('SelectRows')
  })

  // The keyboard can cover the window, which then keeps its size, or shrink it, which arrives as a
  // resize. The list must lose the height once in either case.
  it('makes way for the on-screen keyboard, whether it covers the window or shrinks it', async () => {
    const host = mount(AppSelectHost)
    await press(aSelect())
    const height = () => selectPopupState.value?.viewport.height

    reportKeyboard({ height: 340 })
    await flushPromises()
    // 844 - 340 = 504 px remain. Below the trigger that leaves 504 - 8 - 444 - 5 = 47 px, against
    // 387 above, so the list changes sides.
    expect([height(), host.get('.menu').attributes('data-side')]).toEqual([504, 'top'])
    reportKeyboard({ height: 0 })
    expect(height()).toBe(844)

    // The width is unchanged; a new width would close the list.
    resize(390, 520)
    expect(height()).toBe(520)
    platform.windowInfo.windowHeight = 520
    reportKeyboard({ height: 300 })
    // The window has already shrunk, so the 300 px are not taken off again, which would leave 220.
    expect(height()).toBe(520)
  })
})

describe('the date input', () => {
  it('takes only a real date within its limits', async () => {
    await press(aDateInput({ min: '2024-02-10', max: '2024-03-20' }))
    const { id } = calendarPopupState.value!
    // The first two miss the limits by a day. As a text, the third lies between them, and is
    // refused only because February has no such day.
    for (const date of ['2024-02-09', '2024-03-21', '2024-02-30']) chooseCalendarDate(id, date)
    expect([isCalendarPopupOpen.value, events]).toEqual([true, []])
    // The limits themselves can be picked.
    chooseCalendarDate(id, '2024-03-20')
    expect(events).toEqual(['date blur', 'date update 2024-03-20'])
  })

  // Unlike the select, which follows its new options and the window height, an open calendar gives
  // way to such changes.
  it.each<[string, (input: VueWrapper) => unknown]>([
    ['value', input => input.setProps({ modelValue: '2024-03-09' })],
    ['min', input => input.setProps({ min: '2024-01-01' })],
    ['max', input => input.setProps({ max: '2025-01-01' })],
    ['window height', () => resize(390, 500)],
  ])('closes on a new %s', async (_, act) => {
    mount(AppCalendarHost)
    await act(await press(aDateInput()))
    expect([isCalendarPopupOpen.value, events]).toEqual([false, ['date blur']])
  })
})

describe('the time input', () => {
  // One text has an hour out of range, the other lacks its leading zero. Both count as no time,
  // and clearing reports the empty text.
  it.each(['24:00', '9:05'])('shows no time for %s, starts at midnight and can be cleared', async modelValue => {
    const input = mount(AppTimeInput, { props: { label: '时间', modelValue } })
    expect([input.text(), input.get('picker').attributes('value')]).toEqual(['--:--', '00:00'])
    await input.get('[aria-label="清除时间"]').trigger('tap')
    expect(input.emitted('update:modelValue')).toEqual([['']])
  })

  // A native picker may still report after its field has become inactive, and that must not change
  // the value.
  it('ignores a pick that comes while it is not active', async () => {
    const input = mount(AppTimeInput, { props: { label: '时间', active: false } })
    await input.get('picker').trigger('change')
    expect(input.emitted('update:modelValue')).toBeUndefined()
  })
})
