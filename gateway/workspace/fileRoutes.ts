/*
 * Lets a client browse directories, notice changes and edit text files. Listings carry a revision,
 * which the client can later compare through the revision routes without fetching the entries
 * again. Reading a file gives an etag, and saving demands that same etag back, so an edit based on
 * outdated contents is refused instead of overwriting newer ones.
 */
import { isUtf8 } from 'node:buffer'
import { fieldsOf, textField } from '../core/body'
import { Ledger } from '../core/ledger'
import { Refusal } from '../core/routes'
import { countParameter, entryOf, pathsField, type Area } from './area'
import { isReadOnly, ROOT } from './fileTree'

const PAGE_SIZE = 100
const MAX_REVISION_PATHS = 128

/** The listings, and the revisions by which a client notices that they or a file changed. */
export function serveTree({ routes, filesOf }: Area): void {
  routes.add('GET', 'workspace/tree', ({ user, query }) => {
    const files = filesOf(user.id)
    const path = query.get('path') ?? ROOT
    if (files.existing(path).type !== 'directory') throw new Refusal(400, 'not_a_directory', '这不是一个目录')

    const all = files.list(path)
    const offset = countParameter(query, 'offset', 0)
    const end = offset + countParameter(query, 'limit', PAGE_SIZE)
    // With 250 entries, offset 100 and limit 100, the end is 200, so more remain and the next
    // offset is 200.
    const has_more = end < all.length
    const entries = all.slice(offset, end).map(entryOf)
    // The revision covers the whole listing and not just this page, so a client can tell that it
    // changed between two pages.
    return { entries, has_more, next_offset: has_more ? end : undefined, revision: files.listingRevision(path) }
  })

  routes.add('POST', 'workspace/tree/revisions', ({ user, body }) => {
    const files = filesOf(user.id)
    // A path that is gone, or is now a file, is reported as missing instead of refusing the whole
    // request.
    const revisions = pathsField(body, MAX_REVISION_PATHS).map(path =>
      files.find(path)?.type === 'directory'
        ? { path, status: 'directory', revision: files.listingRevision(path) }
        : { path, status: 'missing' },
    )
    return { revisions }
  })

  routes.add('POST', 'workspace/files/revisions', ({ user, body }) => {
    const revisions = pathsField(body, MAX_REVISION_PATHS).map(path => {
      const node = filesOf(user.id).find(path)
      // The revision changes with every write, even one of equal contents, which the etag would
      // not show.
      return node?.type === 'file' ? { path, status: 'file', revision: node.revision } : { path, status: 'missing' }
    })
    return { revisions }
  })
}

/** Reading and saving text files. */
export function serveContent({ routes, filesOf }: Area): void {
  routes.add('GET', 'workspace/files/content', ({ user, query }) => {
    const { path, bytes, etag } = filesOf(user.id).existingFile(query.get('path') ?? ROOT)
    // A zero byte is valid UTF-8, so it needs a check of its own to keep such binary files out.
    if (!isUtf8(bytes) || bytes.includes(0))
      throw new Refusal(415, 'file_not_text', '此文件不是文本，无法以文本方式打开')
    return { path, content: bytes.toString(), etag, read_only: isReadOnly(path) }
  })

  new Ledger(routes).addOnce(
    'workspace/files/content',
    ({ user, body }) => {
      const fields = fieldsOf(body)
      const files = filesOf(user.id)
      const { path, etag } = files.existingFile(textField(fields, 'path'))
      if (isReadOnly(path)) throw new Refusal(403, 'file_read_only', '此文件为只读')
      // Must come before the write: the etag stands for the contents the client last saw. The one
      // returned below is the base for its next save.
      if (textField(fields, 'base_etag') !== etag) throw new Refusal(409, 'file_conflict', '文件已在别处被修改')
      return { path, etag: files.write(path, textField(fields, 'content')) }
    },
    'PUT',
  )
}
