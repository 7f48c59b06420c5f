/*
 * Creates, copies, moves and deletes entries of a workspace, with one request id for each
 * operation. A request first looks for an earlier outcome under its id, and acts only if there is
 * none or if the earlier one asked for confirmation. The checks on paths, protection and vacancy
 * run before the tree is changed. Slow copies are handed to the shared copies, which keep their
 * own outcomes.
 */
import { fieldsOf, invalid, textField, type Fields } from '../core/body'
import { Refusal } from '../core/routes'
import type { Area } from './area'
import type { Copies, Outcome } from './copies'
import { isReadOnly, liesBelow, parentOf, type FileTree } from './fileTree'

const ACTION = /^(create_file|create_directory|copy|relocate|delete)$/
const FIXED_PATHS = ['Skills/CustomSkills', 'artifacts', 'uploads']
const COMPLETED = { status: 'completed' }

const protectedPath = () => new Refusal(403, 'path_protected', '此位置受保护，不能修改')

function pathField(fields: Fields, name: string): string {
  const path = textField(fields, name)
  // Refuses empty and dot segments, so a path has one spelling and leading, trailing or double
  // slashes do not pass.
  if (path.split('/').some(segment => ['', '.', '..'].includes(segment))) throw invalid(name)
  return path
}

function checkVacant(files: FileTree, path: string, code: 'PATH_EXISTS' | 'TARGET_EXISTS'): void {
  if (files.find(path)) throw new Refusal(409, code, '目标位置已存在同名文件或目录')
  // It is the parent that counts: nothing can be added directly in Skills, but Skills/CustomSkills
  // takes new entries.
  if (isReadOnly(parentOf(path))) throw protectedPath()
  if (files.find(parentOf(path))?.type !== 'directory') throw new Refusal(400, 'parent_missing', '目标目录不存在')
}

function checkRemovable(files: FileTree, path: string): void {
  files.existing(path)
  if (isReadOnly(path) || FIXED_PATHS.includes(path)) throw protectedPath()
}

function remove(files: FileTree, path: string, token: unknown): Outcome {
  checkRemovable(files, path)
  const entry_count = files.walk(path).length
  // The token stands for the contents that the user was told of.
  const confirmation_token = files.fingerprint(path)
  // Files and empty directories go at once. If the contents changed since the token was given, the
  // fingerprint differs and the user is asked again.
  if (entry_count > 0 && token !== confirmation_token) {
    return { status: 'requires_confirmation', confirmation_token, entry_count }
  }
  files.remove(path)
  return COMPLETED
}

function act(files: FileTree, copies: Copies, fields: Fields, requestId: string): Outcome {
  const action = textField(fields, 'action', ACTION)
  const path = pathField(fields, 'path')
  if (action === 'delete') return remove(files, path, fields.confirmation_token)

  if (action === 'create_file' || action === 'create_directory') {
    checkVacant(files, path, 'PATH_EXISTS')
    if (action === 'create_file') files.write(path, textField(fields, 'content'))
    else files.makeDirectory(path)
    return COMPLETED
  }

  const target = pathField(fields, 'target_path')
  files.existing(path)
  // Moving "a" to "a/b" would otherwise copy it into itself and then delete both.
  if (liesBelow(target, path)) throw new Refusal(400, 'target_inside_source', '不能复制或移动到自身内部')
  checkVacant(files, target, 'TARGET_EXISTS')
  // Leaves before the check for removal, so protected entries can be copied though not moved.
  if (action === 'copy') return copies.start(files, { requestId, source: path, target })

  // Checked before copying, so a refused move leaves no copy at the target.
  checkRemovable(files, path)
  files.copy(path, target)
  files.remove(path)
  return COMPLETED
}

/** Acts once for each request id, and tells later what became of it. A refusal leaves nothing behind. */
export function serveOperations({ routes, filesOf }: Area, copies: Copies): void {
  // Keyed by user and request id, so equal ids of two users do not collide.
  const outcomes = new Map<string, Outcome>()

  routes.add('POST', 'workspace/operations', ({ user, body }) => {
    const fields = fieldsOf(body)
    const requestId = textField(fields, 'request_id', /^[\w.-]{1,160}$/)
    const [files, key] = [filesOf(user.id), `${user.id}:${requestId}`]
    // The copies are asked first, because the map still holds the "pending" with which a slow copy
    // began. Asking by resume also finishes such a copy when its id is sent again.
    const known = copies.resume(files, requestId) ?? outcomes.get(key)
    // A request for confirmation is not final: the same id may come back with the token and then
    // act.
    if (known && known.status !== 'requires_confirmation') return known

    const outcome = act(files, copies, fields, requestId)
    // Not reached when act throws, so a refused id can be used again.
    outcomes.set(key, outcome)
    return outcome
  })

  routes.add('GET', 'workspace/operations/:id', ({ user, params }) => {
    // Only looks up the outcome and does not resume an interrupted copy.
    const known = copies.outcomeOf(filesOf(user.id), params.id) ?? outcomes.get(`${user.id}:${params.id}`)
    return known ?? { status: 'unknown' }
  })
}
