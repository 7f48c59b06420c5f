import { readonly, ref, watch } from 'vue'
import { removeTemporaryFile } from '@/platform/files/temporaryFile'
import { needsPictureFile, writePictureFile } from '@/platform/pictures/pictureFile'
import { ignore } from '@/utils/attempt'

/** The address to give an <image> for a picture that may be a long data address. Empty until there is one. */
export function usePictureAddress(source: () => string) {
  const address = ref('')

  watch(
    source,
    async (wanted, _before, onCleanup) => {
      address.value = needsPictureFile(wanted) ? '' : wanted
      if (address.value === wanted) return
      const writing = writePictureFile(wanted)
      let isWanted = true
      onCleanup(() => {
        isWanted = false
        writing.then(removeTemporaryFile).catch(ignore)
      })
      const path = await writing.catch(() => wanted)
      if (isWanted) address.value = path
    },
    { immediate: true },
  )

  return readonly(address)
}
