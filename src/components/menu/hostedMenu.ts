/**
 * One context menu at a time: its owner describes it, a host draws it and reports back by request id.
 * So a panel inside a scrolling or clipped area needs no floating layer of its own.
 */
import type { InjectionKey } from 'vue'

/** In window pixels. */
export interface MenuPoint {
  x: number
  y: number
}

export interface HostedMenuItem {
  /** The action, unique within the request. */
  key: string
  label: string
  icon?: string
  /** A line is drawn above the row. */
  separator?: boolean
  danger?: boolean
  disabled?: boolean
}

/** One opening of a menu. */
export interface HostedMenuRequest {
  /** New for every opening, so that a stale choice is recognised. */
  id: string
  /** The wanted top-left corner. */
  point?: MenuPoint
  /** "session" is the compact menu of the session list. */
  presentation?: 'session'
  items: HostedMenuItem[]
}

/** The owner's side. Both calls are ignored unless the id is that of the owner's open menu. */
export interface HostedMenuHandle {
  /** The host has taken the menu off the screen. */
  closeHostedMenu(requestId: string): void
  /** The user chose an enabled row. The owner takes the menu down itself, then acts. */
  selectHostedMenu(requestId: string, key: string): void
}

export interface SessionMenuHost {
  /** Closes a menu with another id through its owner; one with the same id is replaced in place. */
  open(request: HostedMenuRequest, handle: HostedMenuHandle): void
  /** Removes the menu without calling its owner back. */
  close(requestId: string): void
}

export const sessionMenuHostKey: InjectionKey<SessionMenuHost> = Symbol('session menu host')
