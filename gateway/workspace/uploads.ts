/*
 * Takes a file in two steps: a POST opens a record, then a PUT delivers the bytes, which go into
 * the user's uploads folder under a free name. The receipt moves from pending to ready, failed or
 * cancelled. It is one shared object, changed in place, so the map and later replies see the same
 * state. Records live in memory, and the returned functions let other code read them, drop them,
 * or change limits and states directly.
 */
import { posix } from 'node:path'
import type { UploadLimits, UploadReceipt, UploadRecordStatus } from '../../src/services/api/records/uploads'
import { fieldsOf, integerField, invalid, textField } from '../core/body'
import { Refusal, type Call } from '../core/routes'
import type { Area } from './area'
import type { FileTree } from './fileTree'

const MEBIBYTE = 1024 * 1024
const MEDIA_TYPE = /^[^/\s]+\/[^/\s]+$/

interface Upload {
  userId: number
  receipt: UploadReceipt & { name: string; size: number }
}

/** A path that a message can refer to, and that overwrites nothing. */
function freeUploadPath(files: FileTree, pickedName: string): string {
  // The name ../a.txt becomes _._a.txt: the slash is replaced first, then the leading dot, so the
  // path stays inside uploads.
  const cleaned = pickedName.replace(/[\\/:\p{Cc}]/gu, '_').replace(/^\./, '_')
  const { name, ext } = posix.parse(cleaned)
  for (let copy = 1; ; copy++) {
    const path = `uploads/${name}${copy > 1 ? ` (${copy})` : ''}${ext}`
    if (!files.find(path)) return path
  }
}

export function serveUploads({ routes, filesOf }: Area) {
  const limits: UploadLimits = {
    max_file_bytes: 50 * MEBIBYTE,
    max_batch_files: 10,
    max_batch_bytes: 200 * MEBIBYTE,
    max_references: 20,
  }
  const uploads = new Map<string, Upload>()
  // Counts on even when a record is forgotten, so an id is not given out twice.
  let uploadCount = 0

  const receiptsOf = (userId: number) =>
    [...uploads.values()].filter(upload => upload.userId === userId).map(upload => upload.receipt)

  function ownReceipt({ user, params }: Call) {
    const upload = uploads.get(params.id)
    // An unknown id and another user's record get the same reply, so it does not tell which ids
    // exist.
    if (upload?.userId !== user.id) throw new Refusal(404, 'not_found', '上传记录不存在')
    return upload.receipt
  }

  routes.add('GET', 'workspace/uploads/limits', () => limits)
  routes.add('GET', 'workspace/uploads/:id', ownReceipt)

  // Not through the ledger: a repeated creation tells the record's state of now, not the first reply.
  routes.add('POST', 'workspace/uploads', ({ user, body }) => {
    const fields = fieldsOf(body)
    const request_id = textField(fields, 'request_id', /./)
    // Looked up before the other fields are checked, so a repeat returns its record even if its
    // name or size differs.
    const known = receiptsOf(user.id).find(receipt => receipt.request_id === request_id)
    if (known) return known

    const name = textField(fields, 'name', /\S/)
    const size = integerField(fields, 'size')
    if (fields.media_type !== undefined) textField(fields, 'media_type', MEDIA_TYPE)
    if (size < 0) throw invalid('size')
    if (size > limits.max_file_bytes) throw new Refusal(413, 'upload_too_large', '文件超过大小上限')

    const receipt = { id: `upload-${++uploadCount}`, request_id, name, size, status: 'pending' as const }
    uploads.set(receipt.id, { userId: user.id, receipt })
    return receipt
  })

  routes.add('PUT', 'workspace/uploads/:id/content', call => {
    const receipt = ownReceipt(call)
    if (receipt.status !== 'pending' && receipt.status !== 'failed') {
      throw new Refusal(409, 'upload_closed', '此上传已不再接收内容')
    }
    // Told in the receipt rather than thrown; a failed record still accepts another attempt.
    if (!Buffer.isBuffer(call.body) || call.body.length !== receipt.size) {
      return Object.assign(receipt, { status: 'failed', user_message: '收到的内容与文件大小不符，请重试。' })
    }
    const files = filesOf(call.user.id)
    // Chosen when the content arrives, so two open uploads of one name get different paths.
    const path = freeUploadPath(files, receipt.name)
    files.write(path, call.body)
    return Object.assign(receipt, { status: 'ready', reference: { kind: 'file', path }, user_message: undefined })
  })

  routes.add('DELETE', 'workspace/uploads/:id', call => {
    const receipt = ownReceipt(call)
    // A ready upload comes back unchanged, and its file stays in the workspace.
    return receipt.status === 'ready'
      ? receipt
      : Object.assign(receipt, { status: 'cancelled', user_message: undefined })
  })

  // The list of uploads is a deep copy, so later changes to the receipts do not reach it.
  return {
    /** A user's upload records, oldest first. */
    uploads: (userId: number): UploadReceipt[] => structuredClone(receiptsOf(userId)),
    setUploadLimits: (changed: Partial<UploadLimits>) => void Object.assign(limits, changed),
    setUploadStatus(id: string, status: UploadRecordStatus, userMessage?: string): void {
      const upload = uploads.get(id)
      if (!upload) throw new Error(`The gateway knows no ${id}`)
      Object.assign(upload.receipt, { status, user_message: userMessage })
    },
    /** As when the record has expired. */
    forgetUpload: (id: string) => void uploads.delete(id),
  }
}
