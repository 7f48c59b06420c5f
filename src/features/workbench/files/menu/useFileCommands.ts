/*
 * Runs the commands behind the file menu and the tree's shortcuts. A key and an optional entry go
 * to run, which checks the key against the current menu items and then looks it up in two tables,
 * one for actions on a directory and one for actions on an entry. The work itself is done by the
 * tree, tabs, operations and create form that are passed in. Clicks and Enter use open and enter
 * directly, without that check.
 */
import type { KeyPress } from '@/platform/input/keys'
import type { WorkspaceEntry } from '@/services/api/records/workspaceFiles'
import { ownValue } from '@/utils/values'
import type { FileTabs } from '../editor/useFileTabs'
import type { FileOperations } from '../operations/useFileOperations'
import type { InlineCreate } from '../operations/useInlineCreate'
import type { PanelContext } from '../panel/context'
import { copyAndTell } from '../panel/usePanelActions'
import type { FileTree } from '../tree/useFileTree'
import { buildFileMenuItems, targetDirectoryOf, type MenuSubject } from './menuItems'

/**
 * The values are menu keys, so a shortcut passes through the same check as a menu item.
 */
const SHORTCUTS: Record<string, string> = { c: 'copy', x: 'cut', v: 'paste' }

interface Needs extends PanelContext {
  tree: FileTree
  tabs: FileTabs
  operations: FileOperations
  create: InlineCreate
  /** The composer has the references that the user asked for. */
  onReferenced(): void
}

export type FileCommands = ReturnType<typeof useFileCommands>

/** What the menu's items and the tree's keys do. Both go by the same list of what is enabled. */
export function useFileCommands({ next, view, actions, tree, tabs, operations, create, onReferenced }: Needs) {
  function reference({ type, path, name }: WorkspaceEntry) {
    // Compares paths alone, so a second request adds nothing but still calls onReferenced.
    const isKnown = next.workspaceReferences.some(held => held.path === path)
    if (!isKnown) next.addReferences({ workspace: [{ kind: type === 'directory' ? 'directory' : 'file', path, name }] })
    onReferenced()
  }

  function referenceCurrentFile() {
    const tab = view.currentTab
    if (tab?.path) reference({ type: 'file', path: tab.path, name: tab.title })
  }

  function open(entry: WorkspaceEntry) {
    if (entry.type === 'directory') void tree.toggleDirectory(entry.path)
    else tabs.openFile(entry)
  }

  /** Unlike a click, Enter makes a directory the working directory. */
  function enter(entry: WorkspaceEntry) {
    if (entry.type === 'directory') void tree.openDirectory(entry.path)
    else tabs.openFile(entry)
  }

  // No key is in both this table and onDirectory; run looks in both, so a shared key would act
  // twice.
  const onEntry: Record<string, (entry: WorkspaceEntry) => unknown> = {
    reference,
    open,
    download: operations.download,
    copy: entry => operations.take('copy', entry),
    cut: entry => operations.take('relocate', entry),
    path: entry => copyAndTell(entry.path),
    rename: operations.rename,
    delete: operations.remove,
    resume: operations.resumeCopy,
  }
  const onDirectory: Record<string, (directory: string) => unknown> = {
    'create-file': directory => create.begin(false, directory),
    'create-directory': directory => create.begin(true, directory),
    paste: operations.paste,
  }

  function subjectOf(target?: WorkspaceEntry): MenuSubject {
    // Read anew on each call, so the items follow the clipboard and the working directory as they
    // are now.
    return { target, workingDirectory: tree.directory, clipboard: operations.clipboard?.action }
  }

  function itemsFor(target?: WorkspaceEntry) {
    // While the panel is busy everything is disabled, whatever the entry allows.
    return buildFileMenuItems(subjectOf(target)).map(item => ({ ...item, disabled: item.disabled || actions.isBusy }))
  }

  const isEnabled = (key: string, target?: WorkspaceEntry) =>
    itemsFor(target).some(item => item.key === key && !item.disabled)

  function run(key: string, target?: WorkspaceEntry) {
    // Checked again here because a hosted menu calls run a tick after the selection, and the state
    // may have changed by then.
    if (!isEnabled(key, target)) return
    ownValue(onDirectory, key)?.(targetDirectoryOf(subjectOf(target)))
    if (target) ownValue(onEntry, key)?.(target)
  }

  /** Whichever row has the focus, the keys act on the open file's row and paste into the working directory. */
  function handleTreeKeydown(event: KeyPress & { ctrlKey: boolean; metaKey: boolean }) {
    // Lower case lets Ctrl+C work with Caps Lock on, when the key arrives as "C".
    const shortcut = event.ctrlKey || event.metaKey ? ownValue(SHORTCUTS, event.key.toLowerCase()) : undefined
    const key = event.key === 'Delete' ? 'delete' : shortcut
    if (!key) return
    const target = key === 'paste' ? undefined : tree.findEntry(view.currentTab?.path)
    // Ctrl or Meta with C, X or V loses its default even when the command is disabled; Delete
    // loses it only when it will act.
    if (shortcut || isEnabled(key, target)) event.preventDefault()
    run(key, target)
  }

  return { open, enter, referenceCurrentFile, itemsFor, isEnabled, run, handleTreeKeydown }
}
