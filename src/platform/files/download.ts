import { platformFileError } from './fileError'

/** Called between the steps of a download; it throws to stop it. */
export type Checkpoint = () => void

export interface Download {
  url: string
  headers: Record<string, string>
  fileName: string
  checkpoint: Checkpoint
}

/** Outside the web. Any status is an answer; it rejects only when none came. */
export function downloadToTemporaryFile(
  url: string,
  headers: Record<string, string>,
): Promise<{ status?: number; path?: string }> {
  return new Promise((resolve, reject) => {
    uni.downloadFile({
      url,
      header: headers,
      success: ({ statusCode, tempFilePath }) => resolve({ status: statusCode, path: tempFilePath }),
      fail: failure => reject(platformFileError(failure, '下载失败')),
    })
  })
}
