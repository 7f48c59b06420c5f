/** Stands in for the framework's page and app hooks; a test fires them with `firePage('show')`. */
import { getCurrentInstance, nextTick, onUnmounted } from 'vue'

type HookName = 'launch' | 'load' | 'show' | 'hide' | 'back' | 'share'
type Hook = (...args: never[]) => unknown

const hooks = new Map<HookName, Set<Hook>>()

function hookFor(name: HookName) {
  return (hook: Hook, target = getCurrentInstance()): void => {
    const named = hooks.get(name) ?? new Set()
    hooks.set(name, named.add(hook))
    if (target) onUnmounted(() => named.delete(hook), target)
  }
}

/** Runs every hook of that name and gives what they returned. */
export function firePage(name: HookName, ...args: unknown[]): unknown[] {
  return [...(hooks.get(name) ?? [])].map(hook => hook(...(args as never[])))
}

/** A page that comes back reads again at once whatever it polls. */
export async function comeBack(): Promise<void> {
  firePage('hide')
  await nextTick()
  firePage('show')
}

export function forgetPageHooks(): void {
  hooks.clear()
}

export const onLaunch = hookFor('launch')
export const onLoad = hookFor('load')
export const onShow = hookFor('show')
export const onHide = hookFor('hide')
export const onBackPress = hookFor('back')
export const onShareAppMessage = hookFor('share')
