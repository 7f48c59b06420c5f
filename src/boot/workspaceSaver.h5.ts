import type { useNextStore } from '@/stores/next'
import { pinia } from '@/stores/pinia'

/**
 * Importing the conversation store here would put all of it before the sign-in form. On the web it arrives with the
 * main page, and until then there is no workspace to write.
 */
export function useWorkspaceSaver(): () => void {
  let next: ReturnType<typeof useNextStore> | undefined
  pinia.use(({ store }) => {
    if (store.$id === 'next') next = store as unknown as typeof next
  })
  return () => next?.persistWorkspace()
}
