/** File contents travel outside the request layer, which knows only JSON and gives up much sooner. */
import { platformFileError } from '@/platform/files/fileError'
import { sendTransfer } from '@/platform/files/transferRequest'
import type { HttpMethod, RequestTask } from '@/platform/network/request'
import { handleAuthFailure } from '@/services/api/authGates'
import { buildRequestHeaders, credentialHeaders, resolveRequestUrl } from '@/services/api/http'
import { ignore } from '@/utils/attempt'

const TRANSFER_TIMEOUT_MS = 120_000

type OnTask = (task: RequestTask) => void

/** Empty while nobody is signed in. */
export function currentAuthorization(): string {
  return credentialHeaders().Authorization ?? ''
}

function bytesOf(body: unknown): ArrayBuffer {
  // Not `instanceof`: the mini-program makes its buffers in another realm.
  if (Object.prototype.toString.call(body) !== '[object ArrayBuffer]') throw new Error('服务端未返回有效文件内容')
  return body as ArrayBuffer
}

function jsonOf(body: unknown): unknown {
  try {
    return typeof body === 'string' ? JSON.parse(body) : body
  } catch {
    throw new Error('文件保存结果待确认')
  }
}

/** One signed-in request. The body of a PUT is raw bytes; the reply is JSON unless bytes are wanted. */
export function workspaceTransfer(
  method: HttpMethod,
  path: string,
  body: unknown,
  wantBytes: true,
  onTask?: OnTask,
): Promise<ArrayBuffer>
export function workspaceTransfer(
  method: HttpMethod,
  path: string,
  body?: unknown,
  wantBytes?: false,
  onTask?: OnTask,
): Promise<unknown>
export async function workspaceTransfer(
  method: HttpMethod,
  path: string,
  body?: unknown,
  wantBytes = false,
  onTask?: OnTask,
): Promise<unknown> {
  const contentType = method === 'PUT' ? 'application/octet-stream' : 'application/json'
  const headers = await buildRequestHeaders({ headers: { 'Content-Type': contentType } })
  const url = resolveRequestUrl(path)
  const request = { url, method, headers, data: body, timeoutMs: TRANSFER_TIMEOUT_MS, wantsBytes: wantBytes, onTask }
  const reply = await sendTransfer(request).catch(failure => Promise.reject(platformFileError(failure)))

  // First, so that the refusal of an earlier user's token does not sign the next user out.
  if (currentAuthorization() !== (headers.Authorization ?? '')) throw new Error('账号已切换，请重新选择文件')
  if (reply.status === 401) handleAuthFailure().catch(ignore)
  if (reply.status < 200 || reply.status > 299) throw new Error(`文件传输失败（HTTP ${reply.status}）`)
  return wantBytes ? bytesOf(reply.body) : jsonOf(reply.body)
}
