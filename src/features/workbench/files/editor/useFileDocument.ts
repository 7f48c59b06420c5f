/*
 * Derives from the current tab what the editor area shows, and turns the user's actions into calls
 * on autosave, the preview and the downloads. Edits go straight to the store and then to the
 * autosave schedule, whereas the other actions on the file run through `actions.runBusy`. Callers
 * get one reactive object, so they read and set its refs without `.value`.
 */
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { useQuestion } from '@/components/dialog/useQuestion'
import type { CodeEditorHandle } from '@/components/editor/editorProps'
import { downloadWorkspaceFiles, openWorkspaceDocument } from '@/features/conversation/transfer/downloads'
import type { FontSize } from '@/stores/fontSize'
import type { WorkspaceTab } from '@/stores/next/workbench/types'
import type { PanelContext } from '../panel/context'
import type { Preview } from '../previews/useFilePreview'
import { isMarkdownPath, isReadOnlyTab, isTextPath } from './fileTypes'
import type { Autosave } from './useAutosave'

const RELOAD_QUESTION = {
  title: '重新加载文件',
  content: '将丢弃本地尚未保存的修改并使用服务端内容。可先复制草稿保留备份，是否继续？',
  danger: true,
}

interface Needs extends PanelContext {
  autosave: Autosave
  preview: Preview
}

/** The file of the current tab: how it shows, and what the user does with it. */
export function useFileDocument({ next, view, actions, autosave, preview }: Needs) {
  const ask = useQuestion(() => view.currentTab?.id)
  const wrapLines = ref(false)
  const fontSize = ref<FontSize>('md')
  const wantsSource = ref(false)
  /** While the file shows in it. */
  const editor = shallowRef<CodeEditorHandle | null>(null)

  // Flags, so that a keystroke renders nothing but the editor.
  const path = computed(() => view.currentTab?.path ?? '')
  const hasDraft = computed(() => view.currentTab?.draft !== undefined)
  const isDirty = computed(() => Boolean(view.currentTab?.dirty))
  const isReadOnly = computed(() => view.currentTab !== null && isReadOnlyTab(view.currentTab))
  const isMarkdown = computed(() => hasDraft.value && isMarkdownPath(path.value))
  // Markdown shows rendered until the source is asked for. In a hosted view a read-only file stays
  // rendered even then.
  const isRendered = computed(() => isMarkdown.value && (!wantsSource.value || (view.isHosted && isReadOnly.value)))
  const statusText = computed(() => autosave.currentState.value.message ?? (isDirty.value ? '有未保存修改' : '已保存'))

  function runOnTab(action: (tab: WorkspaceTab) => unknown): Promise<void> {
    // Taken before `runBusy` starts, so the action gets the tab that was current when the user
    // asked. Without a tab or a path nothing runs.
    const tab = view.currentTab
    return actions.runBusy(() => tab?.path && action(tab))
  }

  /** By id: a phone tells of the last keystrokes late, maybe when another tab is current already. */
  function edit(id: string, text: string) {
    const tab = next.tabs.find(candidate => candidate.id === id)
    if (!tab || isReadOnlyTab(tab)) return
    next.setTabDraft(id, text)
    autosave.schedule(id)
  }

  async function save(tab: WorkspaceTab) {
    const isOnSameTab = actions.captureTab()
    await autosave.save(tab.id)
    // Saving may resolve with newer edits still unsaved, or after a change of tab; the notice
    // would be wrong in both cases.
    if (isOnSameTab() && !tab.dirty) actions.notice = '已保存到工作区'
  }

  async function reload(asksFirst = isDirty.value): Promise<void> {
    // Asked before the tab is picked and the panel made busy. Anything but a yes leaves the draft
    // alone.
    if (asksFirst && !(await ask(RELOAD_QUESTION))) return
    await runOnTab(tab => {
      if (hasDraft.value) return autosave.reload(tab.id)
      // A text file without a draft is one whose first read has failed.
      return isTextPath(path.value) ? openAsText(tab) : preview.restart()
    })
  }

  async function openAsText(tab: WorkspaceTab) {
    await autosave.load(tab.id)
    // The read can fail to yield a draft, or end after another tab was chosen. The preview is then
    // left as it is.
    if (view.currentTab === tab && hasDraft.value) preview.reset()
  }

  // Synchronous, so the next file is not first shown with the source choice made for the previous
  // one.
  watch(
    () => view.currentTab?.id,
    () => (wantsSource.value = false),
    { flush: 'sync' },
  )

  return reactive({
    wrapLines,
    fontSize,
    wantsSource,
    editor,
    path,
    hasDraft,
    isDirty,
    isReadOnly,
    isMarkdown,
    isRendered,
    statusText,
    saveState: autosave.currentState,
    edit,
    reload,
    save: () => runOnTab(save),
    compare: () => runOnTab(tab => autosave.compare(tab.id)),
    overwrite: () => runOnTab(tab => autosave.overwrite(tab.id)),
    openAsText: () => runOnTab(openAsText),
    download: () => runOnTab(() => downloadWorkspaceFiles([path.value])),
    openInViewer: () => runOnTab(tab => openWorkspaceDocument(path.value, tab.title)),
  })
}
