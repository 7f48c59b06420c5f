import { getCurrentInstance, onBeforeUnmount, onMounted } from 'vue'
import { watchElementBox } from '@/platform/screen/elementWatch'

/** For an element of the calling component whose size is decided by its parents: tells when to measure it again. */
export function useBoxChange(id: string, onChange: () => void): void {
  const owner = getCurrentInstance()?.proxy
  let release: (() => void) | undefined
  onMounted(() => (release = watchElementBox(id, owner, onChange)))
  onBeforeUnmount(() => release?.())
}
