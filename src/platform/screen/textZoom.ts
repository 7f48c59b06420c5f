import { attempt } from '@/utils/attempt'
import { callJava, hasAndroidBridge } from '../androidBridge'

/** Android scales a web view's text by the system's font setting; the app has a font size of its own. */
export function resetTextZoom(): void {
  if (!hasAndroidBridge()) return
  attempt(() => callJava(callJava(plus.android.currentWebview(), 'getSettings'), 'setTextZoom', 100))
}
