import { decodeDataUrl } from '../files/dataUrl'
import { saveDocument } from '../files/saveFile'
import type { PictureDestination } from './savePicture'

/** A browser has no photo album. */
export async function savePicture(address: string, fileName: string): Promise<PictureDestination> {
  await saveDocument(await decodeDataUrl(address), fileName)
  return 'downloads'
}
