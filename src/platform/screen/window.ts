/** The window's size, its safe edges and the rectangles of elements, in logical pixels. */
import type { ComponentPublicInstance } from 'vue'
import { attempt } from '@/utils/attempt'
import { isFiniteNumber } from '@/utils/values'

/** A side is absent when the platform gave nothing usable for it. */
export interface WindowSize {
  width?: number
  height?: number
}

/** The window and the edges of it that the system covers, in logical pixels. */
export interface WindowGeometry {
  width: number
  height: number
  safeTop: number
  safeBottom: number
  safeLeft: number
  safeRight: number
}

/** In px and as the platform reports them: some leave fields out, and some report insets that cannot be. */
export interface ScreenEdges {
  safeTop?: number
  safeBottom?: number
  statusBarHeight?: number
  screenHeight?: number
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

/** A common phone, for a platform that tells nothing. */
const ASSUMED_WIDTH = 390
const ASSUMED_HEIGHT = 700

const resizeListeners = new Set<ResizeListener>()
let isListeningToResize = false

/** The value when it can be the length of something that is shown. */
export function positiveLength(value: unknown): number | undefined {
  return isFiniteNumber(value) && value > 0 ? value : undefined
}

const windowInfo = () => attempt(() => uni.getWindowInfo())
const systemInfo = () => attempt(() => uni.getSystemInfoSync())

function sizeFrom(info?: { windowWidth?: unknown; windowHeight?: unknown }): WindowSize {
  return { width: positiveLength(info?.windowWidth), height: positiveLength(info?.windowHeight) }
}

export function currentWindowSize(): WindowSize {
  const size = sizeFrom(windowInfo())
  if (size.width && size.height) return size
  const fallback = sizeFrom(systemInfo())
  return { width: size.width ?? fallback.width, height: size.height ?? fallback.height }
}

export function currentWindowGeometry(): WindowGeometry {
  const info = windowInfo() ?? systemInfo()
  return {
    width: info?.windowWidth || ASSUMED_WIDTH,
    height: info?.windowHeight || ASSUMED_HEIGHT,
    safeTop: info?.safeArea?.top || info?.statusBarHeight || 0,
    safeBottom: info?.safeAreaInsets?.bottom ?? 0,
    safeLeft: info?.safeAreaInsets?.left ?? 0,
    safeRight: info?.safeAreaInsets?.right ?? 0,
  }
}

export function currentScreenEdges(): ScreenEdges {
  const system = systemInfo()
  return {
    safeTop: system?.safeAreaInsets?.top,
    safeBottom: system?.safeAreaInsets?.bottom,
    statusBarHeight: system?.statusBarHeight,
    screenHeight: system?.screenHeight,
  }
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
 * the mini-program finds nothing inside a component without it. `onFailure` tells a query that failed from an element
 * that is not there.
 */
export function measureElement(
  id: string,
  owner?: ComponentPublicInstance | null,
  onFailure?: () => void,
): Promise<ElementRect | null> {
  return new Promise(resolve => {
    try {
      const query = owner ? uni.createSelectorQuery().in(owner) : uni.createSelectorQuery()
      query
        .select(`#${id}`)
        .boundingClientRect(answer => resolve((Array.isArray(answer) ? answer[0] : answer) ?? null))
        .exec()
    } catch {
      onFailure?.()
      resolve(null)
    }
  })
}

/** The same for all elements that a selector finds in the template of `owner`. */
export function measureElements(selector: string, owner?: ComponentPublicInstance | null): Promise<ElementRect[]> {
  return new Promise(resolve => {
    const query = uni.createSelectorQuery().in(owner)
    query
      .selectAll(selector)
      .boundingClientRect(answer => resolve(Array.isArray(answer) ? answer : []))
      .exec()
  })
}

/** Where the mini-program's status bar and menu button are. The calls may throw. */
export const platformTopBar: TopBarSource = {
  systemInfo: () => uni.getSystemInfoSync(),
  menuButtonRect: () =>
    typeof uni.getMenuButtonBoundingClientRect === 'function' ? uni.getMenuButtonBoundingClientRect() : {},
}
