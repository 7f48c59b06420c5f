import { ignore } from '@/utils/attempt'

/**
 * Calls `begin` once no other browser tab holds the name, and keeps it from the others until the returned function is
 * called. Outside a browser the app runs only once.
 */
export function holdAlone(_name: string, begin: () => void): () => void {
  begin()
  return ignore
}

/** What this browser tab and the others hold. */
export async function heldNames(): Promise<string[]> {
  return []
}
