/*
 * Builds the file panel from its composables and gives nested components a key to reach it by.
 * createFilePanel makes one context of store, view and actions, then creates the modules in
 * dependency order and passes earlier ones into later ones. useFilePanel reads the provided panel
 * back and throws where none was provided.
 */
import { inject, type InjectionKey } from 'vue'
import { useNextStore } from '@/stores/next'
import type { NextFilesEvents, NextFilesProps } from '../../contracts'
import { useAutosave } from '../editor/useAutosave'
import { useFileDocument } from '../editor/useFileDocument'
import { useFileTabs } from '../editor/useFileTabs'
import { useFileCommands } from '../menu/useFileCommands'
import { useFileMenu } from '../menu/useFileMenu'
import { useFileOperations } from '../operations/useFileOperations'
import { useInlineCreate } from '../operations/useInlineCreate'
import { useOperationQueue } from '../operations/useOperationQueue'
import { useReceipts } from '../operations/useReceipts'
import { useFilePreview } from '../previews/useFilePreview'
import { useFileTree } from '../tree/useFileTree'
import { useTreeSearch } from '../tree/useTreeSearch'
import { usePanelActions } from './usePanelActions'
import { usePanelView } from './usePanelView'
import { useRevisionPoll } from './useRevisionPoll'

type FilePanel = ReturnType<typeof createFilePanel>

export const filePanelKey: InjectionKey<FilePanel> = Symbol('file panel')

/** Joins the modules of the file panel. Each owns its state and names what it needs of the others. */
export function createFilePanel(props: NextFilesProps, emit: NextFilesEvents) {
  const next = useNextStore()
  // One actions object serves all modules, so they share its busy flag: while one action runs,
  // runBusy drops another module's.
  const context = { next, view: usePanelView(props, next), actions: usePanelActions(next) }

  const tree = useFileTree(context)
  const search = useTreeSearch({ ...context, tree })

  const autosave = useAutosave(context)
  const preview = useFilePreview(context)
  const tabs = useFileTabs({ ...context, autosave, preview, onOpened: () => emit('openDocument') })
  const file = useFileDocument({ ...context, autosave, preview })
  // Returns nothing, as it works through its poller and watchers; it needs the tree, autosave and
  // preview to exist first.
  useRevisionPoll({ ...context, tree, autosave, preview })

  // Created before the queue and the inline creation, which take this same instance, so one list
  // of receipts serves both.
  const receipts = useReceipts({ ...context, autosave })
  const queue = useOperationQueue({ ...context, tree, autosave, receipts })
  const operations = useFileOperations({ ...context, tree, autosave, queue })
  const create = useInlineCreate({ ...context, tree, receipts })

  const onReferenced = () => emit('reference')
  const commands = useFileCommands({ ...context, tree, tabs, operations, create, onReferenced })
  const menu = useFileMenu({
    ...context,
    commands,
    // A getter, so that a later change of the prop is seen; a missing prop counts as not hosted.
    isHosted: () => Boolean(props.menuHosted),
    raise: request => emit('menu', request),
  })

  return { ...context, tree, search, preview, tabs, file, receipts, queue, operations, create, commands, menu }
}

/** For the components inside NextFiles. */
export function useFilePanel(): FilePanel {
  const panel = inject(filePanelKey)
  if (!panel) throw new Error('Only for components inside NextFiles')
  return panel
}
