import { onHide, onShow } from '@dcloudio/uni-app'
import { onBeforeUnmount, onMounted, readonly, ref } from 'vue'

/**
 * Whether the component is mounted on a page that the user can see; `onChange` hears each change once.
 *
 * The page hooks alone differ: a component that appears later is told "show" at once on the web and the native app,
 * but not in the mini-program. On the web they also follow the browser tab, so no second listener is needed.
 */
export function usePageVisible(onChange?: (isVisible: boolean) => void) {
  const isVisible = ref(false)
  let isMounted = false
  let isPageShown = true

  function update() {
    const visible = isMounted && isPageShown
    if (visible === isVisible.value) return
    isVisible.value = visible
    onChange?.(visible)
  }

  // These two belong to the page and go on firing after the component has gone.
  onShow(() => {
    isPageShown = true
    update()
  })
  onHide(() => {
    isPageShown = false
    update()
  })
  onMounted(() => {
    isMounted = true
    update()
  })
  onBeforeUnmount(() => {
    isMounted = false
    update()
  })

  return readonly(isVisible)
}
