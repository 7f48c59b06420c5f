/** The window's size and the rectangles of elements, in logical pixels. Nothing here throws. */
import type { ComponentPublicInstance } from 'vue'
import { attempt } from '@/utils/attempt'

/** A side is absent when the platform gave nothing usable for it. */
export interface WindowSize {
  width?: number
  height?: number
}

/** As the platform reports it: some leave fields out. */
export interface ElementRect {
  left?: number
  top?: number
  right?: number
  bottom?: number
  width?: number
  height?: number
}

export interface TopBarSource {
  systemInfo?: () => { statusBarHeight?: unknown }
  menuButtonRect?: () => { bottom?: unknown }
}

type ResizeListener = (size: WindowSize) => void

const resizeListeners = new Set<ResizeListener>()
let isListeningToResize = false

/** The value when it can be the length of something that is shown. */
export function positiveLength(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : undefined
}

function sizeFrom(info?: { windowWidth?: unknown; windowHeight?: unknown }): WindowSize {
  return { width: positiveLength(info?.windowWidth), height: positiveLength(info?.windowHeight) }
}

export function currentWindowSize(): WindowSize {
  const size = sizeFrom(attempt(() => uni.getWindowInfo()))
  if (size.width && size.height) return size
  const fallback = sizeFrom(attempt(() => uni.getSystemInfoSync()))
  return { width: size.width ?? fallback.width, height: size.height ?? fallback.height }
}

function announceResize(event: { size?: { windowWidth?: unknown; windowHeight?: unknown } }) {
  const size = sizeFrom(event.size)
  for (const listener of [...resizeListeners]) listener(size)
}

/**
 * All listeners share one subscription at the platform.
 * Answers the release function, or null when the platform refused; the next call tries again.
 */
export function onWindowResize(listener: ResizeListener): (() => void) | null {
  if (!isListeningToResize) {
    try {
      uni.onWindowResize(announceResize)
    } catch {
      return null
    }
    isListeningToResize = true
  }
  resizeListeners.add(listener)
  return () => void resizeListeners.delete(listener)
}

/**
 * The rectangle of the element with this id, or null. `owner` is the component whose template holds the element:
 * the mini-program finds nothing inside a component without it.
 */
export function measureElement(id: string, owner?: ComponentPublicInstance | null): Promise<ElementRect | null> {
  return new Promise(resolve => {
    try {
      const query = owner ? uni.createSelectorQuery().in(owner) : uni.createSelectorQuery()
      query
        .select(`#${id}`)
        .boundingClientRect(answer => resolve((Array.isArray(answer) ? answer[0] : answer) ?? null))
        .exec()
    } catch {
      resolve(null)
    }
  })
}

/** Where the mini-program's status bar and menu button are. Unlike the rest of this file, these calls may throw. */
export const platformTopBar: TopBarSource = {
  systemInfo: () => uni.getSystemInfoSync(),
  menuButtonRect: () =>
    typeof uni.getMenuButtonBoundingClientRect === 'function' ? uni.getMenuButtonBoundingClientRect() : {},
}
