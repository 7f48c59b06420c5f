import { platformFileError } from '../files/fileError'

export type PictureDestination = 'album' | 'downloads'

/** Keeps a picture of `paintPicture`, and answers where. It fails with the platform's own words. */
export function savePicture(address: string, _fileName: string): Promise<PictureDestination> {
  return new Promise((resolve, reject) => {
    uni.saveImageToPhotosAlbum({
      filePath: address,
      success: () => resolve('album'),
      fail: failure => reject(platformFileError(failure)),
    })
  })
}
