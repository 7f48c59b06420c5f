import { pickCancelled, type PickedFile } from './pickedFile'

export const IS_END_OF_PICK_CERTAIN = false
export const OPENS_ONLY_IN_PRESS = true

/** Of the pick under way. */
let waitingInput: HTMLInputElement | undefined

function createInput(): HTMLInputElement {
  const input = Object.assign(document.createElement('input'), { type: 'file', hidden: true })
  // Safari sends no events to an input that is not in the document.
  document.body.append(input)
  return input
}

/**
 * A browser knows only "one" and "several": the caller checks how many were picked. Older browsers don't tell when the
 * chooser is closed, so a new pick takes the place of one that still waits, which then never ends.
 */
export function chooseFiles(count: number): Promise<PickedFile[]> {
  // Too long after the user's press the browser ignores the click below, and no event would ever end the wait.
  if (navigator.userActivation?.isActive === false) return Promise.reject(pickCancelled())

  // The same input: after a double press its chooser is already open, and answers no other one.
  const input = (waitingInput ??= createInput())
  input.multiple = count > 1

  return new Promise<PickedFile[]>((resolve, reject) => {
    input.oncancel = () => reject(pickCancelled())
    input.onchange = () => {
      const files = Array.from(input.files ?? [], file => ({ name: file.name, size: file.size, type: file.type, file }))
      if (files.length > 0) resolve(files)
      else reject(pickCancelled())
    }
    input.click()
  }).finally(() => {
    input.remove()
    waitingInput = undefined
  })
}
