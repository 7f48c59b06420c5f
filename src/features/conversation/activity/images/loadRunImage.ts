import { handleAuthFailure } from '@/services/api/authGates'
import { buildRequestHeaders, resolveRequestUrl } from '@/services/api/http'
import { ignore } from '@/utils/attempt'
import { currentAuthorization } from '../../transfer/workspaceTransfer'
import { downloadImage } from './downloadImage'
import type { LoadedImage } from './imageReply'
import { IMAGE_ID } from './runImageInfo'

const RUN_ID = /^[\w-]{1,160}$/

/** Run images need the user's credential, so an image element cannot fetch them by itself. */
export async function loadRunImage(runId: string, imageId: string): Promise<LoadedImage> {
  if (!RUN_ID.test(runId) || !IMAGE_ID.test(imageId)) throw new Error('图片信息无效')

  const authorization = currentAuthorization()
  function requireSameAccount(image?: LoadedImage): void {
    if (currentAuthorization() === authorization) return
    image?.dispose()
    throw new Error('登录状态已变化')
  }

  const headers = await buildRequestHeaders()
  const url = resolveRequestUrl(`/api/runs/${runId}/images/${imageId}`)
  requireSameAccount()
  const { status, image } = await downloadImage(url, headers)
  // First, so that the refusal of an earlier user's credential does not sign the next one out.
  requireSameAccount(image)

  if (status === 401) handleAuthFailure().catch(ignore)
  if (!image) throw new Error('图片暂时无法读取，请重试')
  return image
}
