import { AppConfig } from '@/platform/config'
import type { Checkpoint } from '@/platform/files/download'
import { saveDocument, saveDownload } from '@/platform/files/saveFile'
import { isH5Platform, isWeixinPlatform } from '@/platform/probes'
import { GatewayApi } from '@/services/api/gatewayApi'
import { credentialHeaders, resolveRequestUrl } from '@/services/api/http'
import { originOf } from '@/services/api/requestUrl'
import { ignore } from '@/utils/attempt'
import { workspaceTransfer } from './workspaceTransfer'

const TICKET_PATH = /^\/api\/mobile\/downloads\/[^?#]*$/
const invalidAddress = () => new Error('下载地址无效')

/** Saves the file behind an address of the gateway: as a download in a browser, elsewhere opened in the viewer. */
export async function downloadFile(url: string, fileName: string, checkpoint: Checkpoint = ignore): Promise<void> {
  checkpoint()
  // The request carries the user's token, which must not reach another host.
  const origin = originOf(url)
  if (!origin || origin !== originOf(AppConfig.apiBaseUrl)) throw invalidAddress()
  await saveDownload({ url, headers: credentialHeaders(), fileName, checkpoint })
}

/** Several files or a folder come as one archive. Returns the name under which it was saved. */
export async function downloadWorkspaceFiles(paths: string[]): Promise<string> {
  if (paths.length === 0) throw new Error('请选择需要下载的文件')
  const ticket = await GatewayApi.workspace.downloadTicket(paths)
  if (!ticket || !TICKET_PATH.test(ticket.url)) throw invalidAddress()

  const fileName = ticket.filename || 'document'
  await downloadFile(resolveRequestUrl(ticket.url), fileName)
  return fileName
}

/** A PDF or DOCX comes through the gateway's preview where that can be opened; everything else by ticket. */
export async function openWorkspaceDocument(path: string, title = path.split('/').pop() || 'document'): Promise<void> {
  const kind = /\.(pdf|docx)$/i.exec(title)?.[1].toLowerCase()
  if (!kind || !(isH5Platform() || isWeixinPlatform())) return void (await downloadWorkspaceFiles([path]))

  const address = `/api/workspace/files/preview/${kind}?path=${encodeURIComponent(path)}`
  await saveDocument(await workspaceTransfer('GET', address, undefined, true), title)
}
