/** A file that the user picked or the app made. Its bytes are behind either `file` or `path`. */
export interface PickedFile {
  name: string
  size: number
  /** A temporary path of the platform's chooser, or the "file://" path of a copy in the app's storage. */
  path?: string
  file?: { arrayBuffer(): Promise<ArrayBuffer> }
  type?: string
}

export function pickCancelled(): Error {
  return new Error('已取消选择文件')
}
