export interface LoadedImage {
  src: string
  /** To be called once the image is no longer shown. */
  dispose(): void
}

/** Without an image when the status was no success. */
export interface ImageReply {
  status?: number
  image?: LoadedImage
}
