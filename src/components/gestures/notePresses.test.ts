// @vitest-environment jsdom
import { expect, it } from 'vitest'
import './notePresses.h5'
import { isStrayPress } from './strayPress'

// The rows press 100 px apart because noted presses outlive a test: at the same place, the clicked
// press of the first row would make the second row's tap a stray one.
it.each([
  ['leaves out the second half of a double press on what lies elsewhere by then', { makesClick: true, clientX: 100 }],
  ['takes the tap after the one that stopped a moving list, which is no click', { makesClick: false, clientX: 200 }],
])('%s', (_, { makesClick, clientX }) => {
  const press = (target: HTMLElement, isClick: boolean) => {
    const place = { bubbles: true, clientX, detail: 1 }
    // A `MouseEvent` has no `isPrimary`, and the listener passes over a pointer that isn't
    // primary, so it is added by hand.
    target.dispatchEvent(Object.assign(new MouseEvent('pointerdown', place), { isPrimary: true }))
    if (isClick) target.dispatchEvent(new MouseEvent('click', place))
  }
  const [first, second] = ['button', 'button'].map(name => document.body.appendChild(document.createElement(name)))
  press(first, makesClick)

  document.elementFromPoint = () => second
  let isHeard = false
  second.addEventListener('click', event => (isHeard = !isStrayPress(second, event)))
  press(second, true)
  expect(isHeard).toBe(!makesClick)
})
