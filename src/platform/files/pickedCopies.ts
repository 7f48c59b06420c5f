/** The copies that the native pickers make in the app's storage, so that a document can be read later. */
import { ignore } from '@/utils/attempt'
import { hasNativeFileSystem, resolveNativePath } from './nativeFileSystem'

const MAX_COPY_BYTES = 50 * 1024 * 1024
const COPY_FOLDER = /\/mirt-upload-\d+-\d+\//

const pickedCopies = new Set<string>()

export function copyFolderName(index: number): string {
  return `mirt-upload-${Date.now()}-${index}`
}

export function assertCopyableSize(name: string, size: number): void {
  if (size > MAX_COPY_BYTES) throw new Error(`文件 ${name} 超过 50 MiB`)
}

/** Called before the first byte is written, so that half a copy can be removed too. Returns its "file://" path. */
export type NoteCopy = (absolutePath: string) => string

/** Runs a pick and remembers the copies it makes. One that fails half-way leaves none behind. */
export async function withPickedCopies<Result>(pick: (noteCopy: NoteCopy) => Promise<Result>): Promise<Result> {
  const paths: string[] = []
  try {
    return await pick(absolutePath => {
      const path = `file://${absolutePath}`
      paths.push(path)
      pickedCopies.add(path)
      return path
    })
  } catch (failure) {
    await removePickedCopies(paths)
    throw failure
  }
}

async function removeCopy(path: string): Promise<void> {
  const entry = await resolveNativePath(path).catch(ignore)
  if (entry) await new Promise((resolve, reject) => entry.remove(resolve, reject))
  pickedCopies.delete(path)
}

/** Leaves alone every path that is not one of our copies. Never fails. */
export async function removePickedCopies(paths: (string | undefined)[]): Promise<void> {
  if (!hasNativeFileSystem()) return
  const own = paths.filter((path): path is string => !!path && pickedCopies.has(path) && COPY_FOLDER.test(path))
  await Promise.all(own.map(path => removeCopy(path).catch(ignore)))
}
