import { showSystemPicture } from '@/platform/pictures/picturePreview'

/** Shows one picture on the whole screen. `source` is an address, a local file or a data address. */
export function previewPicture(source: string, _name = '图片'): void {
  void showSystemPicture(source)
}
