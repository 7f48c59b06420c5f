/** Saving a file outside the web, where it is also opened in the system's viewer. */
import { showSystemConfirm } from '../feedback'
import { downloadToTemporaryFile, type Download } from './download'
import { makeExportCopy } from './exportCopy'
import { downloadRefused, platformFileError } from './fileError'
import { urlExtension } from './fileNames'
import { showPreviewCopy } from './previewCopy'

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

export function saveDocument(bytes: ArrayBuffer, title: string): Promise<void> {
  return showPreviewCopy(bytes, title, openInViewer)
}
