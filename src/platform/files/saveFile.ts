/** Saving a file outside the web, where it is also opened in the system's viewer. */
import { ignore } from '@/utils/attempt'
import { showSystemConfirm } from '../feedback'
import { downloadToTemporaryFile, type Download } from './download'
import { makeExportCopy } from './exportCopy'
import { downloadRefused, platformFileError } from './fileError'
import { safeFileName, urlExtension } from './fileNames'
import { weixinFileSystem, weixinUserFolder } from './weixinFiles'

const PREVIEW_NAME = /^mirt-\d+-/

/** Previews that are being written or opened, which the removal of old ones must spare. */
const previewsInUse = new Set<string>()

function openInViewer(filePath: string, fileType?: string): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const options = { filePath, showMenu: true, ...(fileType ? { fileType } : {}) }
    uni.openDocument({ ...options, success: resolve, fail: failure => reject(platformFileError(failure)) })
  })
}

export async function saveDownload(download: Download): Promise<void> {
  const { url, headers, fileName, checkpoint } = download
  const { status, path } = await downloadToTemporaryFile(url, headers)
  if (status !== 200 || !path) throw downloadRefused(status)

  checkpoint()
  const savedPath = await makeExportCopy(path, download)
  checkpoint()
  const wasOpened = await openInViewer(savedPath, urlExtension(url) || urlExtension(fileName)).then(
    () => true,
    () => false,
  )
  checkpoint()
  if (wasOpened) return
  const content = `「${fileName}」已下载到应用缓存目录，当前设备暂不支持预览该类型。`
  void showSystemConfirm({ title: '文件已下载', content, cancellable: false })
}

/** Only the mini-program can write bytes to a file. */
export async function saveDocument(bytes: ArrayBuffer, title: string): Promise<void> {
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
    await openInViewer(path)
  } catch (failure) {
    await files.remove(path).catch(ignore)
    throw failure
  } finally {
    previewsInUse.delete(path)
  }
}
