import type { NextStore } from '@/stores/next'
import type { PanelActions } from './usePanelActions'
import type { PanelView } from './usePanelView'

/** What every module of the file panel is handed. */
export interface PanelContext {
  next: NextStore
  view: PanelView
  actions: PanelActions
}
