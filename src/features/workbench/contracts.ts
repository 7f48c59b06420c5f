/** What the main screen and the panels of the workbench know of each other. */
import type { HostedMenuHandle, HostedMenuRequest } from '@/components/menu/hostedMenu'
import type { ResearchAssetKind } from '@/services/api/records/research'

/** Where only one of the two fits: the file tree with the libraries, or the current document. */
export type WorkbenchView = 'navigation' | 'document'

export interface PanelSize {
  width: number
  height: number
}

/** The panel places four slots: `navigator` under its file tree, `divider`, and `tabs` above `document`. */
export interface NextFilesProps {
  embedded?: boolean
  /** Inside the chat's workbench, whose slots it shows. */
  hosted?: boolean
  /** The host shows the context menu. */
  menuHosted?: boolean
  /** The `document` slot takes the place of the panel's own file view. */
  documentActive?: boolean
  /** Nothing but the `document` slot. */
  researchOnly?: boolean
  navigatorCollapsed?: boolean
  navigatorWidth?: number
  directoryHeight?: number
  filesCollapsed?: boolean
  /** Shown, and allowed to load and poll. True unless given. */
  panelActive?: boolean
  /** The width that the host gives the panel; a change makes it measure itself again. */
  layoutHint?: number
  /** When given, only this pane shows. */
  phonePane?: WorkbenchView
}

export interface NextFilesEvents {
  /** Null when the panel drops its menu. */
  (event: 'menu', request: HostedMenuRequest | null): void
  /** A file became the current tab. */
  (event: 'openDocument'): void
  (event: 'filesCollapse', isCollapsed: boolean): void
  (event: 'layout', size: PanelSize): void
  /** The panel has added references to the composer. */
  (event: 'reference'): void
}

export interface NextFilesHandle extends HostedMenuHandle {
  /** True when it closed a menu. */
  consumeBack(): boolean
}

export interface NextWorkbenchTabsHandle {
  /** True when it closed a tab's menu or the list of all tabs. */
  consumeBack(): boolean
}

/** As much of a factor or strategy as the main screen needs. */
export interface LibraryItem {
  id: string
  title: string
}

export interface NextWorkbenchNavigatorProps {
  kind: ResearchAssetKind
  active?: boolean
  selectedId?: string
  /** A change resets the list. */
  scope?: string
  collapsed?: boolean
  paneHeight?: number
  paneWidth?: number
  menuHosted?: boolean
}

export interface NextWorkbenchNavigatorEvents {
  (event: 'open', item: LibraryItem): void
  (event: 'reference', item: LibraryItem): void
  (event: 'collapse', isCollapsed: boolean): void
  /** Null when the navigator drops its menu. */
  (event: 'menu', request: HostedMenuRequest | null): void
}

export type NextWorkbenchNavigatorHandle = HostedMenuHandle

export interface NextWorkbenchSandboxHandle {
  /** True when it closed a popover. */
  consumeBack(): boolean
}
