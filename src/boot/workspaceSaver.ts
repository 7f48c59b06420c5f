import { useNextStore } from '@/stores/next'

/** Gives the function that writes the user's workspace record at once. */
export function useWorkspaceSaver(): () => void {
  const next = useNextStore()
  return () => next.persistWorkspace()
}
