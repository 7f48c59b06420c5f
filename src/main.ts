import { createSSRApp } from 'vue'
import App from './App.vue'
import { appBoot } from './boot/appBoot'

/** The framework calls this once and mounts the app. Its build looks for the creating call in this very file. */
export function createApp() {
  return appBoot(createSSRApp(App))
}
