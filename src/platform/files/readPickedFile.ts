import { decodeDataUrl } from './dataUrl'
import { hasNativeFileSystem, readNativeDataUrl } from './nativeFileSystem'
import type { PickedFile } from './pickedFile'
import { weixinFileSystem } from './weixinFiles'

const unreadable = () => new Error('读取文件失败')

export async function readPickedFileBytes({ file, path }: PickedFile): Promise<ArrayBuffer> {
  // A browser refuses a file that has changed on disk since it was picked, with a long text in English.
  if (file) return file.arrayBuffer().catch(() => Promise.reject(unreadable()))

  const weixinFiles = weixinFileSystem()
  if (path && weixinFiles) return weixinFiles.read(path)
  if (!path || !hasNativeFileSystem()) throw new Error('当前平台无法读取所选文件，文件尚未上传')

  const dataUrl = await readNativeDataUrl(path)
  if (typeof dataUrl !== 'string') throw unreadable()
  return decodeDataUrl(dataUrl)
}
