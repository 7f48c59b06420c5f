/*
 * Serves workspace files in two ways. A download takes two steps: a POST gathers the bytes and
 * keeps them under a random token, then a GET with that token hands them out. Documents of a few
 * kinds are instead sent directly, with their own content type.
 */
import { randomBytes } from 'node:crypto'
import { Bytes, Refusal } from '../core/routes'
import { pathsField, type Area } from './area'
import { extensionOf, nameOf, ROOT, type FileTree, type Node } from './fileTree'
import { zip, type ZipEntry } from './zip'

const DocumentTypes = {
  pdf: 'application/pdf',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
}

function downloadOf(files: FileTree, nodes: Node[]): { filename: string; bytes: Buffer } {
  const [first] = nodes
  // A single file goes out as it is; anything else becomes a zip.
  if (nodes.length === 1 && first.type === 'file') return { filename: nameOf(first.path), bytes: first.bytes }

  // The set drops repeats, as when a file is chosen together with its directory. The root is left
  // out because it has no name to stand under in the archive.
  const all = new Set(nodes.flatMap(node => [node, ...files.walk(node.path)]).filter(node => node.path !== ROOT))
  const entries = [...all].map((node): ZipEntry =>
    node.type === 'file' ? [node.path, node.bytes] : [`${node.path}/`, ''],
  )
  return { filename: `${(nodes.length === 1 && nameOf(first.path)) || 'workspace'}.zip`, bytes: zip(entries) }
}

/** A ticket serves once, and only the user who asked for it. */
export function serveDownloads({ routes, filesOf }: Area): void {
  const tickets = new Map<string, { userId: number; bytes: Buffer }>()

  routes.add('POST', 'mobile/download-ticket', ({ user, body }) => {
    const files = filesOf(user.id)
    const nodes = pathsField(body).map(path => files.existing(path))
    const { filename, bytes } = downloadOf(files, nodes)
    const token = randomBytes(16).toString('hex')
    // Keeps the bytes as they were when asked for, so later writes do not alter the download.
    tickets.set(token, { userId: user.id, bytes })
    return { url: `/api/mobile/downloads/${token}`, filename }
  })

  routes.add('GET', 'mobile/downloads/:token', ({ user, params }) => {
    const ticket = tickets.get(params.token)
    // An unknown token and another user's token get the same answer.
    if (ticket?.userId !== user.id) throw new Refusal(404, 'not_found', '下载链接已失效')
    // Spent only after the check on the user, so a request by somebody else does not use it up.
    tickets.delete(params.token)
    return new Bytes('application/octet-stream', ticket.bytes)
  })
}

/** The whole file, for the system's viewer. */
export function serveDocuments({ routes, filesOf }: Area): void {
  for (const [kind, contentType] of Object.entries(DocumentTypes)) {
    routes.add('GET', `workspace/files/preview/${kind}`, ({ user, query }) => {
      const { path, bytes } = filesOf(user.id).existingFile(query.get('path') ?? ROOT)
      // The extension alone decides; the contents are not examined.
      if (extensionOf(path) !== kind) throw new Refusal(415, 'preview_unsupported', '此文件不支持这种预览')
      return new Bytes(contentType, bytes)
    })
  }
}
