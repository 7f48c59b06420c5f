import { computed, ref, watch } from 'vue'
import { confirmDialog } from '@/components/dialog/dialogs'
import type { NextStore } from '@/stores/next'
import { deleteSession } from './deleteSession'
import { noteUser, type ListStatus } from './useListStatus'

/** Choosing several sessions and deleting them together. */
export function useSessionSelection(next: NextStore, { isOperating, run }: ListStatus, reload: () => Promise<void>) {
  const isSelecting = ref(false)
  const selectedIds = ref(new Set<string>())

  const isAllSelected = computed(
    () => next.sessions.length > 0 && next.sessions.every(session => selectedIds.value.has(session.id)),
  )

  function enter() {
    isSelecting.value = true
  }

  function leave() {
    isSelecting.value = false
    selectedIds.value = new Set()
  }

  function toggle(sessionId: string) {
    if (isOperating.value) return
    if (!selectedIds.value.delete(sessionId)) selectedIds.value.add(sessionId)
  }

  function toggleAll() {
    if (isOperating.value) return
    selectedIds.value = new Set(isAllSelected.value ? [] : next.sessions.map(session => session.id))
  }

  /** A failure does not stop the rest, and its session stays selected for another try. */
  async function removeEach(ids: string[], isSameUser: () => boolean) {
    let failures = 0
    for (const id of ids) {
      const isRemoved = await deleteSession(id).then(
        () => true,
        () => false,
      )
      if (!isSameUser()) return
      if (!isRemoved) {
        failures++
        continue
      }
      if (next.session?.id === id) next.newSession()
      selectedIds.value.delete(id)
    }

    if (failures > 0) {
      // What could not be deleted matters more than a list that could not be reloaded either.
      await Promise.allSettled([reload()])
      throw new Error(`${failures} 个会话删除失败，已保留选择，可重试`)
    }
    await reload()
    if (isSameUser()) leave()
  }

  async function removeSelected() {
    const isSameUser = noteUser(next)
    const ids = [...selectedIds.value]
    const content = `确认删除 ${ids.length} 个会话？此操作无法恢复。`
    if (!(await confirmDialog({ title: '删除所选会话', content, danger: true })) || !isSameUser()) return
    await run(() => removeEach(ids, isSameUser))
  }

  watch(() => next.generation, leave)

  return { isSelecting, selectedIds, isAllSelected, enter, leave, toggle, toggleAll, removeSelected }
}
