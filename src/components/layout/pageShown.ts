import { onHide, onShow } from '@dcloudio/uni-app'
import { getCurrentInstance, onBeforeUnmount, type ComponentInternalInstance } from 'vue'

type Listener = (isShown: boolean) => void

/** On the web the root is the whole app, and the framework notes the page apart. */
type InstanceOnPage = ComponentInternalInstance & { $pageInstance?: ComponentInternalInstance | null }

const listenersByPage = new WeakMap<ComponentInternalInstance, Set<Listener>>()

function listenersOf(page: ComponentInternalInstance): Set<Listener> {
  const known = listenersByPage.get(page)
  if (known) return known

  const listeners = new Set<Listener>()
  listenersByPage.set(page, listeners)
  onShow(() => listeners.forEach(listener => listener(true)), page)
  onHide(() => listeners.forEach(listener => listener(false)), page)
  return listeners
}

/**
 * Tells the calling component, for as long as it lives, when its page is shown or hidden.
 * A page hook cannot be removed and would keep every component that ever came and went in memory, so each page gets
 * one pair of hooks for all of them.
 */
export function onPageShownChange(listener: Listener): void {
  const instance: InstanceOnPage | null = getCurrentInstance()
  if (!instance) return
  const listeners = listenersOf(instance.$pageInstance ?? instance.root)
  listeners.add(listener)
  onBeforeUnmount(() => listeners.delete(listener))
}
