/*
 * Builds the items of the file menu for one entry or, without an entry, for the working directory.
 * buildFileMenuItems takes a subject, asks pathRules what may be written, moved or deleted, and
 * returns items whose keys the caller maps to actions. An entry that is an unfinished copy gets a
 * short list of its own. Nothing here keeps state or acts.
 */
import type { HostedMenuItem } from '@/components/menu/hostedMenu'
import type { WorkspaceEntry } from '@/services/api/records/workspaceFiles'
import type { ClipboardAction } from '../operations/useFileOperations'
import { canDeleteEntry, canMoveEntry, isEntryBusy, isWritableLocation, parentOf } from '../pathRules'

export interface MenuSubject {
  /** None when the menu was opened for the working directory. */
  target?: WorkspaceEntry
  workingDirectory: string
  clipboard?: ClipboardAction
}

/** Where new and pasted entries go. */
export function targetDirectoryOf({ target, workingDirectory }: MenuSubject): string {
  if (!target) return workingDirectory
  // For the file "a/b.csv" this is "a"; for the directory "a/b" it is "a/b" itself.
  return target.type === 'directory' ? target.path : parentOf(target.path)
}

function item(key: string, label: string, icon: string, isEnabled: boolean): HostedMenuItem {
  return { key, label, icon, disabled: !isEnabled }
}

const apart = (below: HostedMenuItem) => ({ ...below, separator: true })
const downloadLabel = (target: WorkspaceEntry) => (target.type === 'directory' ? '下载为 ZIP' : '下载')

/**
 * Returns a list so that it can be spread: an entry that cannot be deleted has no such item, not a
 * disabled one.
 */
function deleteItems(target: WorkspaceEntry | undefined, label: string): HostedMenuItem[] {
  return target && canDeleteEntry(target) ? [{ ...item('delete', label, 'delete', true), danger: true }] : []
}

function unfinishedCopyItems(target: WorkspaceEntry): HostedMenuItem[] {
  const isConflict = target.operation_status === 'conflict'
  // resumeCopy needs all three values and does nothing when one is missing.
  const isResumable = Boolean(target.operation_request_id && target.source_path && target.target_path)
  // On a conflict the key stays "resume" but the label changes, as resumeCopy then copies the
  // path.
  return [
    item('resume', isConflict ? '复制相对路径' : '恢复复制', 'retry', isConflict || isResumable),
    item('download', downloadLabel(target), 'download', false),
    ...deleteItems(target, '删除未完成副本').map(apart),
  ]
}

function usingItems(target: WorkspaceEntry): HostedMenuItem[] {
  const isFree = !isEntryBusy(target)
  return [
    item('reference', '引用到对话', 'chat', isFree),
    target.type === 'directory'
      ? item('open', '展开 / 收起', 'folder', isFree)
      : item('open', '打开', 'file-text', isFree && target.type === 'file'),
    apart(item('download', downloadLabel(target), 'download', isFree)),
  ]
}

export function buildFileMenuItems(subject: MenuSubject): HostedMenuItem[] {
  const { target, clipboard } = subject
  if (target?.incomplete) return unfinishedCopyItems(target)

  // A read-only file also blocks creating and pasting beside it, even where its directory is
  // writable.
  const isCreatable = isWritableLocation(targetDirectoryOf(subject)) && !target?.read_only
  const isMovable = target !== undefined && canMoveEntry(target)
  return [
    ...(target ? usingItems(target) : []),
    item('create-file', '新建文件', 'file-plus', isCreatable),
    item('create-directory', '新建文件夹', 'folder-plus', isCreatable),
    apart(item('copy', '复制', 'copy', target !== undefined && !isEntryBusy(target))),
    item('cut', '剪切', 'scissors', isMovable),
    item(
      'paste',
      clipboard === 'relocate' ? '粘贴并移动' : '粘贴',
      'clipboard-paste',
      Boolean(clipboard) && isCreatable,
    ),
    ...(target ? [item('path', '复制相对路径', 'copy', true)] : []),
    apart(item('rename', '重命名', 'edit', isMovable)),
    ...deleteItems(target, '删除'),
  ]
}
