/*
 * Turns the loosely typed image fields of a block into a checked record, or into undefined if one
 * of the required fields is malformed. runImageInfo checks the block and its run id, then
 * payloadOf decides whether the fields describe a stored image or a failure. The size limit, the
 * type list and the id pattern are exported because the loading code applies them too.
 */
import type { TimelineBlock } from '@/services/api/records/runs'
import { hasControlCharacter } from '@/stores/next/workbench/paths'
import { filledText, hasOwn, isRecord, type UnknownRecord } from '@/utils/values'
import { imageSourcePath } from './imagePaths'

/** No SVG: it can carry script. */
export const RunImageMimeTypes: readonly unknown[] = ['image/png', 'image/jpeg', 'image/gif', 'image/webp']
export const MAX_IMAGE_BYTES = 20 * 1024 * 1024
export const IMAGE_ID = /^[0-9a-f]{64}$/

export const NativeImageErrorCodes: Readonly<Record<string, string>> = {
  native_image_invalid: '图片内容无效',
  native_image_unsupported: '图片格式不受支持',
  native_image_too_large: '图片超过大小限制',
  native_image_limit_exceeded: '图片数量超过展示上限',
  native_image_save_failed: '图片保存失败',
}

const MAX_RUN_ID_LENGTH = 512
const MAX_CONTENT_INDEX = 2 ** 31 - 1

/** Either the three fields of a stored image or those of a failure. */
interface ImagePayload {
  imageId?: string
  mimeType?: string
  sizeBytes?: number
  errorCode?: string
  /**
   * Set only beside an errorCode, and then at least 1.
   */
  omittedCount?: number
}

interface RunImageInfo extends ImagePayload {
  /** The run that stores the image. */
  runId: string
  contentIndex: number
  /** A snapshot of a file that the agent read, not a picture that it made. */
  isRead: boolean
  sourcePath?: string
}

function isIntegerWithin(value: unknown, minimum: number, maximum = Number.MAX_SAFE_INTEGER): value is number {
  return Number.isInteger(value) && Number(value) >= minimum && Number(value) <= maximum
}

/**
 * Refuses characters that would split or end the path of a URL. loadRunImage applies a narrower
 * pattern of its own before it builds the address.
 */
function isUsableRunId(runId: string): boolean {
  return runId !== '' && runId.length <= MAX_RUN_ID_LENGTH && !hasControlCharacter(runId) && !/[/\\?#]/.test(runId)
}

/**
 * All three fields must be valid, and a size of 0 is refused.
 */
function storedImageOf({ image_id, mime_type, size_bytes }: UnknownRecord): ImagePayload | undefined {
  if (typeof image_id !== 'string' || !IMAGE_ID.test(image_id)) return undefined
  if (!RunImageMimeTypes.includes(mime_type) || !isIntegerWithin(size_bytes, 1, MAX_IMAGE_BYTES)) return undefined
  return { imageId: image_id, mimeType: String(mime_type), sizeBytes: size_bytes }
}

function failureOf({ error_code, omitted_count }: UnknownRecord): ImagePayload | undefined {
  if (typeof error_code !== 'string' || !hasOwn(NativeImageErrorCodes, error_code)) return undefined
  // A malformed count is dropped, but the failure itself is still shown.
  return { errorCode: error_code, ...(isIntegerWithin(omitted_count, 1) ? { omittedCount: omitted_count } : {}) }
}

/**
 * The presence of a field decides, not its value: an image_id of null already makes this a stored
 * image, which then fails its checks. Fields of both kinds together are refused, since the block
 * would claim success and failure at once.
 */
function payloadOf(image: UnknownRecord): ImagePayload | undefined {
  if (!['image_id', 'mime_type', 'size_bytes'].some(field => hasOwn(image, field))) return failureOf(image)
  return hasOwn(image, 'error_code') ? undefined : storedImageOf(image)
}

/** What an image block shows; nothing for one that is malformed. */
export function runImageInfo(block: TimelineBlock, defaultRunId = ''): RunImageInfo | undefined {
  const { image } = block
  // The block's own run id goes before the default. With neither, the id is empty and the block
  // counts as malformed.
  const runId = filledText(block.image_run_id) ?? defaultRunId
  if (block.kind !== 'image' || !isRecord(image) || !isUsableRunId(runId)) return undefined
  const payload = payloadOf(image)
  if (!payload || !isIntegerWithin(image.content_index, 0, MAX_CONTENT_INDEX)) return undefined

  const sourcePath = imageSourcePath(block.image_source_path)
  // A name settles the matter: a block named "plot" is no read even with a source path. Only for a
  // block without a name does a valid path mark it as read.
  const isRead = block.name ? block.name === 'read' : sourcePath !== undefined
  return { runId, contentIndex: image.content_index, isRead, ...(sourcePath ? { sourcePath } : {}), ...payload }
}

/** "PNG · 2.0 KB"; empty for a failure. */
export function imageFormatText({ mimeType, sizeBytes }: RunImageInfo): string {
  // The units step at powers of 1024: 1023 bytes give "1023 B", 1536 give "1.5 KB" and 5 * 1024 *
  // 1024 give "5.0 MB".
  if (!mimeType || !sizeBytes) return ''
  const format = mimeType.replace('image/', '').toUpperCase()
  if (sizeBytes < 1024) return `${format} · ${sizeBytes} B`
  if (sizeBytes < 1024 ** 2) return `${format} · ${(sizeBytes / 1024).toFixed(1)} KB`
  return `${format} · ${(sizeBytes / 1024 ** 2).toFixed(1)} MB`
}
