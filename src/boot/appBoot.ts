import type { Pinia } from 'pinia'
import type { App } from 'vue'
import { currentPlatform, isH5Platform } from '@/platform/probes'
import { resetTextZoom } from '@/platform/screen/textZoom'
import { installWebMends } from '@/platform/webMends'
import { pinia } from '@/stores/pinia'
import { useThemeStore } from '@/stores/theme'
import { installAppUpdates } from './appUpdates'
import { installAuthGates } from './authGates'
import { installElementAt } from './elementAt'

/** Gives the created app its stores and joins the layers that may not import each other. */
export function buildAppInstance(app: App, container: Pinia = pinia): { app: App } {
  app.use(container)
  if (currentPlatform() === 'app') app.mixin({ onReady: resetTextZoom })
  // A phone gives each new page the status bar of the page table: black text, unreadable in the dark theme.
  if (!isH5Platform()) app.mixin({ onReady: () => useThemeStore(container).apply() })
  installAuthGates(container)
  installAppUpdates()
  return { app }
}

/** Everything that happens once, before the app is mounted. */
export function appBoot(app: App): { app: App } {
  installElementAt()
  installWebMends(app)
  return buildAppInstance(app)
}
