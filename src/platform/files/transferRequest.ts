import { sendRequest, type HttpReply, type HttpRequest } from '../network/request'
import type { PickedFile } from './pickedFile'

/** 256 kbit/s, slower than a phone's network where anything works at all. */
const SLOWEST_BYTES_PER_MS = 32

/** The platform doesn't tell how much it has sent, so the time-out allows for a slow network. */
export function sendTransfer(request: HttpRequest): Promise<HttpReply> {
  const { byteLength = 0 } = (request.data ?? {}) as Partial<ArrayBuffer>
  return sendRequest({ ...request, timeoutMs: request.timeoutMs + Math.ceil(byteLength / SLOWEST_BYTES_PER_MS) })
}

/** The form in which the platform best sends a file whose bytes have been read. */
export function uploadBodyOf(_picked: PickedFile, bytes: ArrayBuffer): unknown {
  return bytes
}
