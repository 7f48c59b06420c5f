/*
 * Creates the share link of a run, has its poster drawn, and offers copying, saving and revoking.
 * Mounting starts createLink, which sets shareUrl and then starts the drawing; the poster's path
 * in turn enables saving. The actions check their own computed condition again on entry, so a
 * press that slips past a disabled button does nothing. `task` holds the one long action that is
 * running and blocks the others as needed.
 */
import { computed, onMounted, ref } from 'vue'
import { useQuestion } from '@/components/dialog/useQuestion'
import { copyText } from '@/platform/input/clipboard'
import { AppConfig } from '@/platform/config'
import { savePicture } from '@/platform/pictures/savePicture'
import { errorText } from '@/services/api/errorText'
import type { ResearchAssetKind } from '@/services/api/records/research'
import { useRequestGuard } from '@/stores/requestGuard'
import { researchApiOf } from '../../kinds'
import { reportFileName } from '../fileNames'
import { shareLink } from './shareLink'
import { useSharePoster } from './useSharePoster'

const SavedTexts = { album: '已保存图片到相册', downloads: '已下载图片' }
/**
 * Tested against the error's text without regard to case: "saveImageToPhotosAlbum:fail auth deny"
 * matches, "disk full" does not.
 */
const ACCESS_REFUSED = /auth|permission|deny|denied/i
const RevokeQuestion = { title: '撤销分享链接？', content: '已分享的链接将失效。', confirmText: '撤销', danger: true }

/** The share of one run. The link is made as soon as the component is mounted. */
export function useResearchShare(
  source: { kind: ResearchAssetKind; runId: string; title: string },
  onRevoked: () => void,
) {
  const guard = useRequestGuard()
  const ask = useQuestion()
  const poster = useSharePoster(source)
  const linkState = ref<'loading' | 'ready' | 'error'>('loading')
  const shareUrl = ref('')
  /** Saving and revoking never run at the same time. */
  const task = ref<'saving' | 'revoking' | null>(null)
  const isCopying = ref(false)
  const feedback = ref('')
  const error = ref('')
  // Kept so that a failed poster can be drawn again without creating the share anew. It is not a
  // ref, because nothing displayed depends on it.
  let shareResult: unknown

  // Copying may overlap with saving, but not with revoking, which is about to make the link
  // useless.
  const canCopy = computed(() => shareUrl.value !== '' && !isCopying.value && task.value !== 'revoking')
  const canRevoke = computed(() => shareUrl.value !== '' && !task.value)
  const canSave = computed(() => poster.path.value !== '' && !task.value)

  const renderPoster = () => poster.render(shareUrl.value, shareResult)

  // Also serves as the retry. A reply or failure that is no longer wanted leaves the state
  // untouched.
  async function createLink() {
    const isWanted = guard.begin()
    linkState.value = 'loading'
    try {
      const { token, result } = await researchApiOf(source.kind).createShare(source.runId)
      if (!isWanted()) return
      // Throws when the reply has no token, and the catch below then shows the link as failed.
      shareUrl.value = shareLink(source.kind, token, AppConfig)
      shareResult = result
      linkState.value = 'ready'
      // Not awaited: render handles its own failures and reports them in the poster's state, so a
      // failed drawing leaves the link ready to copy.
      void renderPoster()
    } catch {
      if (isWanted()) linkState.value = 'error'
    }
  }

  async function copyLink() {
    if (!canCopy.value) return
    isCopying.value = true
    feedback.value = ''
    feedback.value = (await copyText(shareUrl.value)) ? '已复制分享链接' : '复制失败，请重试。'
    isCopying.value = false
  }

  async function saveImage() {
    if (!canSave.value) return
    task.value = 'saving'
    feedback.value = ''
    error.value = ''
    try {
      // savePicture answers with the place it used, which picks the text: 'album' gives
      // '已保存图片到相册'.
      feedback.value =
        SavedTexts[await savePicture(poster.path.value, reportFileName(source.kind, source.runId, 'png'))]
    } catch (failure) {
      error.value = ACCESS_REFUSED.test(errorText(failure)) ? '请允许访问相册后重试。' : '无法保存图片，请重试。'
    } finally {
      // Must run after a failure too, or canSave and canRevoke would stay false.
      task.value = null
    }
  }

  async function revokeLink() {
    if (!canRevoke.value) return
    const isWanted = guard.capture()
    // Set before the question is asked, so no saving or second revoking can start while the dialog
    // is open. Declining returns through the finally block, which clears it.
    task.value = 'revoking'
    error.value = ''
    try {
      if (!(await ask(RevokeQuestion))) return
      await researchApiOf(source.kind).revokeShare(source.runId)
      // onRevoked runs only after the server has accepted, so a declined or failed attempt does
      // not reach it.
      if (isWanted()) onRevoked()
    } catch {
      feedback.value = ''
      error.value = '无法撤销分享链接，请重试。'
    } finally {
      task.value = null
    }
  }

  onMounted(createLink)

  return {
    poster,
    linkState,
    shareUrl,
    task,
    feedback,
    error,
    canCopy,
    canRevoke,
    canSave,
    createLink,
    renderPoster,
    copyLink,
    saveImage,
    revokeLink,
  }
}
