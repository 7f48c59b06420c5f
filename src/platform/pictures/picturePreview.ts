/** The platform's own full-screen picture viewer. */
import { showToast } from '../feedback'
import { decodeDataUrl } from '../files/dataUrl'
import { showPreviewCopy } from '../files/previewCopy'
import { isWeixinPlatform } from '../probes'

const DATA_ADDRESS = /^data:image\/(\w+);base64,/

function openViewer(address: string): Promise<unknown> {
  return new Promise((success, fail) => uni.previewImage({ urls: [address], current: address, success, fail }))
}

/** Never rejects: a failure is told in a toast. */
export async function showSystemPicture(source: string): Promise<void> {
  const format = DATA_ADDRESS.exec(source)?.[1]
  try {
    // The mini-program's viewer takes no data address.
    if (format && isWeixinPlatform())
      await showPreviewCopy(await decodeDataUrl(source), `picture.${format}`, openViewer)
    else await openViewer(source)
  } catch {
    showToast('图片暂时无法打开')
  }
}
