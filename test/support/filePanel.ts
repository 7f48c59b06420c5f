/** The file panel's rules over the real stores and the local gateway, without anything drawn. */
import { afterEach, beforeEach, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import { registerDialogHost, resolveDialog, useDialogState } from '@/components/dialog/dialogs'
import type { NextFilesProps } from '@/features/workbench/contracts'
import { createFilePanel } from '@/features/workbench/files/panel/filePanel'
import { until } from './nextStore'
import { useSectionRig } from './section'

/** Waits for the dialog with this title, answers it, and returns what it said. */
export async function answerDialog(title: string, isConfirmed: boolean, text?: string): Promise<string> {
  const dialog = useDialogState()
  await until(() => dialog.value.visible && dialog.value.title === title)
  const { content } = dialog.value
  resolveDialog(isConfirmed, text)
  return content
}

/** Call it once at the top of a test file. */
export function useFilePanelRig() {
  const section = useSectionRig()
  const { gateway } = section
  let releaseDialogs: () => void

  /** The panel of user 1001, with its tree loaded and these files written first. */
  async function open(contents: Record<string, string> = {}, givenProps: NextFilesProps = {}) {
    const disk = gateway.workspace.filesOf(1001)
    Object.entries(contents).forEach(([path, content]) => disk.write(path, content))
    const props = reactive({ ...givenProps })
    const emit = vi.fn()
    const { screen: panel } = await section.open('files', () => createFilePanel(props, emit))

    async function idle() {
      await nextTick()
      await until(() => !panel.actions.isBusy)
    }

    function entry(path: string) {
      const found = panel.tree.findEntry(path)
      if (!found) throw new Error(`${path} is not listed`)
      return found
    }

    async function openFile(path: string) {
      panel.tabs.openFile({ type: 'file', path, name: path })
      await idle()
      return panel.view.currentTab!
    }

    const listed = () => panel.tree.rows.map(row => (row.kind === 'entry' ? row.entry.path : `(${row.kind})`))
    const textOf = (path: string) => disk.read(path)?.toString()

    await idle()
    return { ...panel, props, emit, disk, idle, entry, openFile, listed, textOf }
  }

  beforeEach(() => void (releaseDialogs = registerDialogHost()))
  afterEach(() => releaseDialogs())

  return { gateway, open }
}
