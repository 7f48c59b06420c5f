import { ignore } from '@/utils/attempt'
import { safeFileName } from './fileNames'
import { weixinFileSystem, weixinUserFolder } from './weixinFiles'

const PREVIEW_NAME = /^mirt-\d+-/

/** Previews that are being written or opened, which the removal of old ones must spare. */
const previewsInUse = new Set<string>()

/** Writes bytes to a file for one of the system's viewers. Only the mini-program can. */
export async function showPreviewCopy(
  bytes: ArrayBuffer,
  title: string,
  show: (path: string) => Promise<unknown>,
): Promise<void> {
  const files = weixinFileSystem()
  const folder = weixinUserFolder()
  if (!files || !folder) throw new Error('当前 App 基座无法保存此下载内容，请使用支持文件交付的正式安装包')

  const path = `${folder}/mirt-${Date.now()}-${safeFileName(title)}`
  previewsInUse.add(path)
  try {
    // The viewer never tells when it closes, so each preview removes the earlier ones; they would fill the quota.
    const names = await files.list(folder).catch((): string[] => [])
    const earlier = names.filter(name => PREVIEW_NAME.test(name)).map(name => `${folder}/${name}`)
    await Promise.all(earlier.filter(old => !previewsInUse.has(old)).map(old => files.remove(old).catch(ignore)))

    await files.write(path, bytes)
    await show(path)
  } catch (failure) {
    await files.remove(path).catch(ignore)
    throw failure
  } finally {
    previewsInUse.delete(path)
  }
}
