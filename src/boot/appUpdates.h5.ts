/** A browser gets the current version with every start, so the web's first script holds no update code. */
export { ignore as installAppUpdates, ignore as lookForAppUpdate } from '@/utils/attempt'
