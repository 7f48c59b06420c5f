import { sendRequest, type HttpReply, type HttpRequest } from '../network/request'
import type { PickedFile } from './pickedFile'

/**
 * The file itself, which the browser reads in the background and refuses once it has changed.
 * Handing over 50 MiB of bytes instead freezes the page for half a second.
 */
export function uploadBodyOf({ file }: PickedFile, bytes: ArrayBuffer): unknown {
  return file instanceof Blob ? file : bytes
}

/**
 * A file may take as long as it needs: only the time-out without progress ends it.
 * The framework's request tells of no progress, and would turn the file into the text "[object File]".
 */
export function sendTransfer(request: HttpRequest): Promise<HttpReply> {
  const { url, method, headers, data, timeoutMs, onTask } = request
  if (!(data instanceof Blob || data instanceof ArrayBuffer)) return sendRequest(request)

  return new Promise((resolve, reject) => {
    const call = new XMLHttpRequest()
    let silence: ReturnType<typeof setTimeout> | undefined
    function awaitProgress() {
      clearTimeout(silence)
      silence = setTimeout(() => call.abort(), timeoutMs)
    }

    call.open(method, url)
    for (const [name, value] of Object.entries(headers)) call.setRequestHeader(name, value)
    call.upload.onprogress = awaitProgress
    call.onload = () => resolve({ status: call.status, body: call.responseText })
    call.onerror = call.onabort = reject
    call.onloadend = () => clearTimeout(silence)
    call.send(data)
    awaitProgress()
    onTask?.(call)
  })
}
