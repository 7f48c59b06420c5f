/** The file system of the native apps, with promises in place of callbacks. */
import { attempt } from '@/utils/attempt'

type Done<Result> = (result: Result) => void
type Failed = (failure: unknown) => void

/** A file or a folder. The declared types of the runtime mix the two up, so this names what we use. */
export interface NativeEntry {
  fullPath?: string
  toLocalURL?(): string
  file(done: Done<PlusIoFile>, failed: Failed): void
  remove(done: Done<unknown>, failed: Failed): void
  getParent(done: Done<NativeEntry>, failed: Failed): void
  getDirectory(
    name: string,
    flags: { create: boolean; exclusive: boolean },
    done: Done<NativeEntry>,
    failed: Failed,
  ): void
  copyTo(folder: NativeEntry, name: string, done: Done<NativeEntry>, failed: Failed): void
}

interface NativeReader {
  onload: Done<{ target?: { result?: unknown } }>
  onerror: Failed
  readAsDataURL(file: PlusIoFile): void
}

export function hasNativeFileSystem(): boolean {
  return attempt(() => typeof plus.io.resolveLocalFileSystemURL) === 'function'
}

export function resolveNativePath(path: string): Promise<NativeEntry> {
  return new Promise((resolve, reject) => {
    plus.io.resolveLocalFileSystemURL(path, entry => resolve(entry as unknown as NativeEntry), reject)
  })
}

/** What the reader gives, which is a text unless something went wrong. */
export async function readNativeDataUrl(path: string): Promise<unknown> {
  const entry = await resolveNativePath(path)
  const file = await new Promise<PlusIoFile>((resolve, reject) => entry.file(resolve, reject))
  return new Promise((resolve, reject) => {
    const reader = new (plus.io.FileReader as unknown as new () => NativeReader)()
    reader.onload = event => resolve(event.target?.result)
    reader.onerror = reject
    reader.readAsDataURL(file)
  })
}
