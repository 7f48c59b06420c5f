import type { UserConfig } from '@/services/api/records/settings'
import type { NextState } from './state'
import type { PageId } from './types'

/** Single values that screens set and that several of them read. */
export function useScreenState(state: NextState) {
  function showPage(page: PageId): void {
    state.currentPage = page
  }

  /** The user's own move: work that ends later, such as a clone, no longer pulls them back to the chat. */
  function navigateTo(page: PageId): void {
    state.navigationGeneration += 1
    showPage(page)
  }

  function setWorkspaceDirectory(path: string): void {
    state.workspaceDirectory = path
  }

  function setConfig(config: UserConfig): void {
    state.config = { ...config }
  }

  function setRealtimeError(message: string | null): void {
    state.realtimeError = message
  }

  return { showPage, navigateTo, setWorkspaceDirectory, setConfig, setRealtimeError }
}
