import { onBeforeUnmount, onMounted, readonly, ref } from 'vue'
import { onPageShownChange } from './pageShown'

/**
 * Whether the component is mounted on a page that the user can see; `onChange` hears each change once.
 * On the web the page also follows the browser tab, so no second listener is needed.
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

  onPageShownChange(isShown => {
    isPageShown = isShown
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
