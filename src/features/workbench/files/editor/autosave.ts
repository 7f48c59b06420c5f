import type { WorkspaceFileContent, WorkspaceSaveRequest } from '@/services/api/records/workspaceFiles'
import type { WorkspaceTab } from '@/stores/next/workbench/types'
import { createFileSaver, type DocumentFields, type FileSaver } from './fileSaver'
import { SaveStates, type AutosaveState } from './saveStates'

const DEFAULT_DELAY_MS = 1000

interface AutosaveOptions {
  /** Always the same record for as long as the tab is open. */
  document(id: string): WorkspaceTab | undefined
  update(id: string, fields: DocumentFields): void
  generation(): number
  save(request: WorkspaceSaveRequest): Promise<{ etag: string }>
  read(path: string): Promise<WorkspaceFileContent>
  /** The state of some tab has changed. */
  changed(): void
  /** From the last edit to the save, in ms. */
  delay?: number
}

export type AutosaveController = ReturnType<typeof createAutosaveController>

/** Saves the file tabs, each by its id. The drafts stay in the tabs; all that is kept here may be lost at any time. */
export function createAutosaveController(options: AutosaveOptions) {
  const entries = new Map<string, { saver: FileSaver; isCurrent(): boolean }>()
  let isPaused = false
  let isDisposed = false

  function knownSaver(id: string): FileSaver | undefined {
    const entry = entries.get(id)
    return entry?.isCurrent() ? entry.saver : undefined
  }

  function addSaver(id: string): FileSaver | undefined {
    const tab = options.document(id)
    if (isDisposed || !tab?.path) return undefined

    const generation = options.generation()
    const isCurrent = (): boolean =>
      entries.get(id)?.saver === saver && options.generation() === generation && options.document(id) === tab
    const saver = createFileSaver({
      tab,
      path: tab.path,
      delayMs: options.delay ?? DEFAULT_DELAY_MS,
      read: options.read,
      write: options.save,
      update: fields => options.update(id, fields),
      stateChanged: options.changed,
      isPaused: () => isPaused,
      isCurrent,
    })
    entries.set(id, { saver, isCurrent })
    return saver
  }

  const saverOf = (id: string) => knownSaver(id) ?? addSaver(id)

  function setPaused(paused: boolean) {
    isPaused = paused
    for (const id of entries.keys()) knownSaver(id)?.arm()
  }

  /** Forgets all about the tab. Replies that are on their way change nothing any more. */
  function cancel(id: string) {
    entries.get(id)?.saver.disarm()
    if (entries.delete(id)) options.changed()
  }

  function clear() {
    for (const id of entries.keys()) cancel(id)
  }

  function dispose() {
    isDisposed = true
    clear()
  }

  return {
    state: (id: string): AutosaveState => knownSaver(id)?.state() ?? SaveStates.idle,
    schedule: (id: string) => saverOf(id)?.schedule(),
    save: async (id: string) => saverOf(id)?.save(),
    /** Until the save in flight has ended, however it ends. */
    waitFor: async (id: string) => knownSaver(id)?.waitForSave(),
    load: async (id: string) => saverOf(id)?.load() ?? false,
    reconcile: async (id: string, isWanted = () => true) => saverOf(id)?.synchronise(isWanted) ?? false,
    compare: async (id: string) => saverOf(id)?.compare(),
    reload: async (id: string) => saverOf(id)?.reload(),
    overwrite: async (id: string) => saverOf(id)?.overwrite(),
    pause: () => setPaused(true),
    resume: () => setPaused(false),
    cancel,
    clear,
    dispose,
  }
}
