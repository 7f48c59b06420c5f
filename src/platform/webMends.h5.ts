import type { App, ComponentInternalInstance, ComponentPublicInstance } from 'vue'
import { installWebBack } from './webBack'

type FrameworkInstance = ComponentInternalInstance & { $pageInstance?: unknown; inheritAttrs?: boolean }

/**
 * The framework hands every query parameter of an address to the page as an attribute, so a link ending in
 * "?innerHTML=<img src=x onerror=…>" would run script. Pages read their query in `onLoad`.
 */
function keepQueryOffPageElement(this: ComponentPublicInstance): void {
  const instance: FrameworkInstance = this.$
  // While a page's code is on its way, its loader would pass the same attributes to the loading indicator.
  const isPageLoader = '__asyncLoader' in instance.type
  if (isPageLoader || instance.$pageInstance === instance) instance.inheritAttrs = false
}

/** Call it before the app is mounted. */
export function installWebMends(app: App): void {
  installWebBack()
  app.mixin({ beforeCreate: keepQueryOffPageElement })
}
