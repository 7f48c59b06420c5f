import type { PickedFile } from './pickedFile'

export { sendRequest as sendTransfer } from '../network/request'

/** The form in which the platform best sends a file whose bytes have been read. */
export function uploadBodyOf(_picked: PickedFile, bytes: ArrayBuffer): unknown {
  return bytes
}
