import type { Download } from './download'
import { downloadRefused } from './fileError'

/** The browser reads the address some time after the click. */
const REVOKE_AFTER_MS = 4000

/** For the first sign of an answer. A large file may take any time after that. */
const ANSWER_TIMEOUT_MS = 120_000

function startBrowserDownload(content: Blob, fileName: string): void {
  const href = URL.createObjectURL(content)
  const link = Object.assign(document.createElement('a'), { href, download: fileName, hidden: true })
  document.body.append(link)
  link.click()
  link.remove()
  setTimeout(() => URL.revokeObjectURL(href), REVOKE_AFTER_MS)
}

/** In place of the browser's own "Failed to fetch". */
function failDownload(): never {
  throw new Error('下载失败')
}

function requestFile(url: string, headers: Download['headers']): Promise<Response> {
  const call = new AbortController()
  const timer = setTimeout(() => call.abort(), ANSWER_TIMEOUT_MS)
  return fetch(url, { headers, signal: call.signal }).finally(() => clearTimeout(timer))
}

export async function saveDownload({ url, headers, fileName, checkpoint }: Download): Promise<void> {
  const reply = await requestFile(url, headers).catch(failDownload)
  checkpoint()
  if (!reply.ok) throw downloadRefused(reply.status)
  const content = await reply.blob().catch(failDownload)
  checkpoint()
  startBrowserDownload(content, fileName)
}

export async function saveDocument(bytes: ArrayBuffer, title: string): Promise<void> {
  startBrowserDownload(new Blob([bytes]), title)
}
