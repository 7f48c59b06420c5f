import type { App } from 'vue'
import { noteReload } from './routes/reload.h5'
import { installWebBack } from './routes/webBack'

/** As much of the framework's router as is needed here. */
interface Router {
  beforeEach(guard: (to: { matched: unknown[] }) => string | undefined): void
}

/** The framework shows a blank page at an address that it does not know, such as a link that was cut short. */
function leadUnknownAddressesHome(app: App & { router?: Router }): void {
  // The router is added after our own set-up, and begins its first navigation only in a later microtask.
  void Promise.resolve().then(() => app.router?.beforeEach(to => (to.matched.length > 0 ? undefined : '/')))
}

/** Call it before the app is mounted. */
export function installWebMends(app: App): void {
  noteReload()
  installWebBack()
  leadUnknownAddressesHome(app)
}
