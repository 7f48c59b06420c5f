/**
 * The message that a browser tab is writing stays its own for as long as the tab is open, and others that start leave it
 * out: sent or cleared there, it would be gone here after a reload.
 */
import { heldNames, holdAlone } from '@/platform/holdAlone'
import { randomUuid } from '@/platform/randomUuid'
import { readTabStorage, writeTabStorage } from '@/platform/storage'
import { ignore } from '@/utils/attempt'
import { asidePrefix } from './storageKey'

const HELD_KEY = 'mirt.browser-tab.messages'

export function useHeldWork() {
  const tabName = randomUuid()
  const releases = new Map<string, () => void>()

  function hold(recordKey: string, conversationKeys: string[]): void {
    writeTabStorage(HELD_KEY, conversationKeys.join())
    const names = conversationKeys.map(key => `${asidePrefix(recordKey)}${tabName}:${key}`)
    releases.forEach((release, name) => {
      if (names.includes(name)) return
      release()
      releases.delete(name)
    })
    for (const name of names) if (!releases.has(name)) releases.set(name, holdAlone(name, ignore))
  }

  /** The conversations in which other browser tabs are writing. Asked at the start, before anything is held here. */
  async function heldElsewhere(recordKey: string): Promise<string[]> {
    const heldBeforeReload = readTabStorage(HELD_KEY)?.split(',') ?? []
    const prefix = asidePrefix(recordKey)
    const names = (await heldNames()).filter(name => name.startsWith(prefix))
    return names.map(name => name.slice(name.lastIndexOf(':') + 1)).filter(key => !heldBeforeReload.includes(key))
  }

  return { hold, heldElsewhere }
}
