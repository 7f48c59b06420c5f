/*
 * Downloads an image to a temporary file, whose path is the image source until dispose removes it.
 */
import { downloadToTemporaryFile } from '@/platform/files/download'
import { removeTemporaryFile } from '@/platform/files/temporaryFile'
import type { ImageReply } from './imageReply'

export async function downloadImage(url: string, headers: Record<string, string>): Promise<ImageReply> {
  const { status, path } = await downloadToTemporaryFile(url, headers).catch(() => {
    throw new Error('图片加载失败，请检查网络后重试')
  })
  if (status === 200 && path) return { status, image: { src: path, dispose: () => removeTemporaryFile(path) } }
  // What was saved under another status is no image to show.
  if (path) removeTemporaryFile(path)
  return { status }
}
