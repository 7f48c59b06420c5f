// Runs in Chromium: starts the built app on the framework's real service layer, as the native shell does.
import { plus, weex } from './bridge'
import service from '@dcloudio/uni-app-plus/dist/uni.runtime.esm.js'
import { initApp } from '@dcloudio/uni-app-plus/dist/uni.vue.js'
import * as VueShared from '@vue/shared'
import * as vueRuntime from 'vue'
import { MISSING_OUTSIDE_WEB } from '../missingNames'
import { createWebView, LAUNCH_VIEW_ID } from './webViews'

type Instance = Record<string, unknown>

const readBuilt = async (file: string) => (await fetch(`app/${file}`)).text()

/**
 * Handed to the built app as Vue.createVueApp. The replaced mount ignores its arguments, mounts at
 * "#app" and registers the root with the service layer before returning it.
 */
function createVueApp(...args: Parameters<typeof vueRuntime.createApp>) {
  const app = vueRuntime.createApp(...args)
  const mount = app.mount
  initApp(app)
  app.mount = () => {
    const root = mount.call(app, '#app')
    service.__registerApp(root)
    return root
  }
  return app
}

/** The page table, and the browser names that the real engine sets to undefined. */
async function readInstance() {
  let instance: Instance = {}
  const registry = {
    register(_name: string, definition: { create(...args: unknown[]): { instance: Instance } }) {
      instance = definition.create(LAUNCH_VIEW_ID, { weex }, {}).instance
    },
  }
  // The built script calls register while it runs, so the instance is filled by the time this line
  // ends.
  new Function('service', await readBuilt('app-config-service.js'))(registry)
  return instance
}

async function start() {
  const instance = await readInstance()
  Object.assign(window, service, { __uniConfig: instance.__uniConfig, __uniRoutes: instance.__uniRoutes })
  Object.assign(service.uni, { VueShared })

  const { frame } = createWebView(LAUNCH_VIEW_ID)
  // The app's logic must not start before the launch view has loaded its page, since evalJS drops
  // code while the view's bridge is absent.
  await new Promise(resolve => frame.addEventListener('load', resolve))

  // Each name becomes a parameter that gets no argument, so inside the app it is undefined and
  // hides the browser's global. The Set removes repeats, which are a syntax error in a strict
  // function.
  const missing = [...Object.keys(instance).filter(name => instance[name] === undefined), ...MISSING_OUTSIDE_WEB]
  const run = new Function('Vue', 'uni', 'weex', 'plus', ...new Set(missing), await readBuilt('app-service.js'))
  run({ ...vueRuntime, createVueApp }, service.uni, weex, plus)
}

void start()
