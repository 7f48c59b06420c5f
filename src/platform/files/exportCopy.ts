import { ignore } from '@/utils/attempt'
import type { Download } from './download'
import { exportFileName, lastPathPart } from './fileNames'
import { hasNativeFileSystem, resolveNativePath, type NativeEntry } from './nativeFileSystem'

/** Keeps the folders of two downloads apart that end in the same millisecond. */
let exportCount = 0

/** A copy of the download under its proper name, which the viewer shows and shares; else the temporary file. */
export async function makeExportCopy(temporaryPath: string, { url, fileName, checkpoint }: Download): Promise<string> {
  const name = exportFileName(fileName, url)
  if (!name || name === lastPathPart(temporaryPath) || !hasNativeFileSystem()) return temporaryPath

  /** A failure of the file system gives nothing; one of the checkpoint ends the download. */
  function step(run: (done: (entry: NativeEntry) => void, failed: (failure: unknown) => void) => void) {
    checkpoint()
    return new Promise<NativeEntry>(run).catch(ignore)
  }

  const folderName = `mirt-export-${Date.now()}-${++exportCount}`
  const isNew = { create: true, exclusive: true }
  const file = await step((done, failed) => resolveNativePath(temporaryPath).then(done, failed))
  if (!file) return temporaryPath
  const parent = await step((done, failed) => file.getParent(done, failed))
  if (!parent) return temporaryPath
  const folder = await step((done, failed) => parent.getDirectory(folderName, isNew, done, failed))
  if (!folder) return temporaryPath
  const copy = await step((done, failed) => file.copyTo(folder, name, done, failed))
  return (copy && (copy.toLocalURL?.() || copy.fullPath)) || temporaryPath
}
