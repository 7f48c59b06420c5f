import { pickCancelled, type PickedFile } from './pickedFile'

export const IS_END_OF_PICK_CERTAIN = false
export const OPENS_ONLY_IN_PRESS = true

let waitingInput: HTMLInputElement | undefined

/** A browser knows only "one" and "several": the caller checks how many were picked. */
export function chooseFiles(count: number): Promise<PickedFile[]> {
  // Too long after the user's press the browser ignores the click below, and no event would ever end the wait.
  if (navigator.userActivation?.isActive === false) return Promise.reject(pickCancelled())

  const input = Object.assign(document.createElement('input'), { type: 'file', multiple: count > 1, hidden: true })
  // Safari sends no events to an input that is not in the document.
  document.body.append(input)
  waitingInput = input

  return new Promise<PickedFile[]>((resolve, reject) => {
    input.addEventListener('cancel', () => reject(pickCancelled()))
    input.addEventListener('change', () => {
      const files = Array.from(input.files ?? [], file => ({ name: file.name, size: file.size, type: file.type, file }))
      if (files.length > 0) resolve(files)
      else reject(pickCancelled())
    })
    input.click()
  }).finally(() => {
    input.remove()
    if (waitingInput === input) waitingInput = undefined
  })
}

export function reopenFileChooser(): void {
  waitingInput?.click()
}
