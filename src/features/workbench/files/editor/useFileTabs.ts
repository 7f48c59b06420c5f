import { ref, watch } from 'vue'
import { confirmDialog } from '@/components/dialog/dialogs'
import type { WorkspaceEntry } from '@/services/api/records/workspaceFiles'
import type { WorkspaceTab } from '@/stores/next/workbench/types'
import type { PanelContext } from '../panel/context'
import { isEntryBusy, isOfficialSkillPath } from '../pathRules'
import type { Preview } from '../previews/useFilePreview'
import { isTextPath, isUnvalidated } from './fileTypes'
import type { Autosave } from './useAutosave'

const CLOSE_QUESTION = { title: '放弃未保存修改', content: '关闭文件将丢弃尚未保存的内容，是否继续？', danger: true }

interface Needs extends PanelContext {
  autosave: Autosave
  preview: Preview
  /** The user opened a file from the tree. */
  onOpened(): void
}

export type FileTabs = ReturnType<typeof useFileTabs>

/** Opens, chooses and closes file tabs, and sees to it that the current one has its content. */
export function useFileTabs({ next, view, actions, autosave, preview, onOpened }: Needs) {
  const isContentWanted = ref(false)

  function wantContent() {
    preview.reset()
    const tab = view.currentTab
    isContentWanted.value = Boolean(tab?.path && !tab.toolPreview && (tab.draft === undefined || isUnvalidated(tab)))
  }

  async function ensureFileTabContent(tab: WorkspaceTab): Promise<void> {
    const isOnSameTab = actions.captureTab()
    if (isOfficialSkillPath(tab.path)) next.updateTab(tab.id, { readOnly: true })

    if (tab.draft !== undefined || isTextPath(tab.path ?? '')) {
      const keptEdits = await autosave.load(tab.id)
      if (!isOnSameTab()) return
      if (keptEdits) actions.notice = '服务端文件已变化，已保留你的未保存修改；保存时将检查版本冲突。'
      // A run named another version while the file was being read, so the reply was of no use.
      if (tab.draft === undefined) wantContent()
    } else {
      await preview.restart()
      if (isOnSameTab()) next.updateTab(tab.id, { needsValidation: false })
    }
  }

  function choose(id: string) {
    next.selectTab(id)
    view.isEditing = true
    wantContent()
  }

  function openFile(entry: WorkspaceEntry) {
    if (entry.type !== 'file' || isEntryBusy(entry) || actions.isBusy) return
    const { path, name } = entry
    const open = next.tabs.find(tab => tab.kind === 'file' && tab.path === path)
    const id = open?.id ?? `file:${path}`
    // Also for a tab that is open: it may come from another conversation, and has to join this one's strip.
    const fields = open ? { title: open.title } : { title: name, needsValidation: true }
    next.openTab({ id, kind: 'file', path, ...fields })
    actions.clearBanners()
    choose(id)
    onOpened()
  }

  async function close(id: string): Promise<void> {
    const isSameAccount = actions.captureAccount()
    const isDirty = next.tabs.some(tab => tab.id === id && tab.dirty)
    if (!isDirty || ((await confirmDialog(CLOSE_QUESTION)) && isSameAccount())) next.closeTab(id)
  }

  watch([() => view.currentTab, () => view.currentTab?.id], wantContent, { immediate: true })
  watch(
    () => isContentWanted.value && view.isActive && !actions.isBusy,
    isDue => {
      const tab = view.currentTab
      if (!isDue || !tab) return
      isContentWanted.value = false
      void actions.occupy(() => ensureFileTabContent(tab))
    },
    { immediate: true },
  )

  return { choose, openFile, close }
}
