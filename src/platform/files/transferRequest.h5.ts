import { sendRequest, type HttpReply, type HttpRequest } from '../network/request'
import type { PickedFile } from './pickedFile'

/**
 * The file itself, which the browser reads in the background and refuses once it has changed.
 * Handing over 50 MiB of bytes instead freezes the page for half a second.
 */
export function uploadBodyOf({ file }: PickedFile, bytes: ArrayBuffer): unknown {
  return file instanceof Blob ? file : bytes
}

/** The framework's request would turn a file into the text "[object File]". */
export function sendTransfer(request: HttpRequest): Promise<HttpReply> {
  const { url, method, headers, data, timeoutMs, onTask } = request
  if (!(data instanceof Blob)) return sendRequest(request)

  return new Promise((resolve, reject) => {
    const call = new XMLHttpRequest()
    call.open(method, url)
    call.timeout = timeoutMs
    for (const [name, value] of Object.entries(headers)) call.setRequestHeader(name, value)
    call.onload = () => resolve({ status: call.status, body: call.responseText })
    call.onerror = call.ontimeout = call.onabort = reject
    call.send(data)
    onTask?.(call)
  })
}
