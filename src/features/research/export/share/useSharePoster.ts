import { getCurrentInstance, nextTick, ref } from 'vue'
import { useColorTheme } from '@/components/colors/useColorTheme'
import { paintPicture } from '@/platform/pictures/paintPicture'
import type { ResearchAssetKind } from '@/services/api/records/research'
import { useRequestGuard } from '@/stores/requestGuard'
import { uniqueId } from '@/utils/uniqueId'
import { drawSharePoster, PosterSize } from '../poster/drawPoster'
import { sharePosterModel } from '../poster/posterModel'

/** "decoding": the picture exists, and the image that shows it has not loaded it yet. */
type PosterState = 'loading' | 'decoding' | 'ready' | 'error'

/** Call it in the component whose template holds the canvas with `canvasId`. */
export function useSharePoster(source: { kind: ResearchAssetKind; title: string }) {
  const canvas = { canvasId: uniqueId('next-research-share'), owner: getCurrentInstance()?.proxy, ...PosterSize }
  const theme = useColorTheme()
  const guard = useRequestGuard()
  const state = ref<PosterState>('loading')
  const path = ref('')
  const title = ref('')

  async function render(url: string, result: unknown) {
    const isWanted = guard.begin()
    const shownTheme = theme.value
    state.value = 'loading'
    path.value = ''
    try {
      const model = sharePosterModel(source.kind, result, source.title, shownTheme)
      title.value = model.title
      // The canvas appears with the link, in the next render.
      await nextTick()
      if (!isWanted()) return
      const picture = await paintPicture(canvas, pen => drawSharePoster(pen, model, url, shownTheme))
      if (!isWanted()) return
      path.value = picture
      state.value = 'decoding'
    } catch {
      if (isWanted()) state.value = 'error'
    }
  }

  function finishDecoding(hasLoaded: boolean) {
    if (state.value !== 'decoding') return
    state.value = hasLoaded ? 'ready' : 'error'
    if (!hasLoaded) path.value = ''
  }

  return { canvasId: canvas.canvasId, state, path, title, render, finishDecoding }
}
