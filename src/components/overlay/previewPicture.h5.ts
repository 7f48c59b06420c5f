import { shownPicture } from './shownPicture'

// The framework's own viewer takes no keys, and its code would weigh on the sign-in page.
export function previewPicture(source: string, name = '图片'): void {
  shownPicture.value = { source, name }
}
