/*
 * Fetches an image in a browser and returns it as an object URL, which keeps the blob in memory
 * until dispose revokes it.
 */
import type { ImageReply } from './imageReply'
import { MAX_IMAGE_BYTES, RunImageMimeTypes } from './runImageInfo'

export async function downloadImage(url: string, headers: Record<string, string>): Promise<ImageReply> {
  // A redirect would carry the credential headers to another address.
  const reply = await fetch(url, { headers, cache: 'no-store', redirect: 'error' })
  if (!reply.ok) return { status: reply.status }
  // Parameters are cut off, so "image/png; q=1" counts as "image/png"; a missing header is
  // refused.
  if (!RunImageMimeTypes.includes(reply.headers.get('Content-Type')?.split(';')[0])) throw new Error('图片格式不受支持')

  const body = await reply.blob()
  if (body.size > MAX_IMAGE_BYTES) throw new Error('图片超出大小限制')
  const src = URL.createObjectURL(body)
  return { status: reply.status, image: { src, dispose: () => URL.revokeObjectURL(src) } }
}
