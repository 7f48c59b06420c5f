/**
 * The work that one browser tab has to keep aside from the shared record. The tab finds it again when it is reloaded.
 * Any other that opens takes it over once it fits into the record, for its tab may have been closed.
 */
import { randomUuid } from '@/platform/randomUuid'
import {
  readStorage,
  readTabStorage,
  removeStorage,
  storageKeys,
  writeStorage,
  writeTabStorage,
} from '@/platform/storage'
import { asidePrefix } from './storageKey'

const TAB_NAME_KEY = 'mirt.browser-tab'

export function useAsideRecord() {
  let name = ''

  function save(recordKey: string, value: unknown): void {
    const key = asidePrefix(recordKey) + name
    if (value) writeStorage(key, value)
    else removeStorage(key)
  }

  function take(recordKey: string, fits: (value: unknown) => boolean): unknown {
    const prefix = asidePrefix(recordKey)
    const nameBefore = readTabStorage(TAB_NAME_KEY)
    // A new one for each start: a duplicated browser tab begins with the values of the other.
    name = randomUuid()
    writeTabStorage(TAB_NAME_KEY, name)
    const key = storageKeys().find(other =>
      nameBefore ? other === prefix + nameBefore : other.startsWith(prefix) && fits(readStorage(other)),
    )
    if (!key) return null

    const value = readStorage(key)
    save(recordKey, value)
    removeStorage(key)
    return value
  }

  return { save, take }
}
