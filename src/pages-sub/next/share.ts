/*
 * Builds the title and path for sharing what is on screen. The page, session and active tab are
 * reduced to a type and an id, which resolveShareTarget checks and turns into a link or an error
 * code. On any error the share falls back to a general title and the plain page link, so sharing
 * always has a message.
 */
import { isMainPageId, nextPageUrl } from '@/platform/routes/mainPageUrl'
import type { NextStore } from '@/stores/next'
import { isRecord, ownValue } from '@/utils/values'

interface ShareMessage {
  title: string
  path: string
}

type ShareResolution =
  | { ok: true; message: ShareMessage }
  | { ok: false; error: { code: 'UNSUPPORTED_TARGET' | 'INVALID_TARGET'; message: string } }

const ShareTargets = {
  strategy: { section: 'strategies', idKey: 'strategy_id', title: '查看 Mirt 策略' },
  factor: { section: 'factors', idKey: 'factor_id', title: '查看 Mirt 因子' },
  chat: { section: 'chat', idKey: 'session_id', title: 'Mirt 对话工作台' },
}

export function resolveShareTarget(target: unknown): ShareResolution {
  // Input that is not a record becomes an empty type, which matches no entry, so it ends as
  // UNSUPPORTED_TARGET instead of throwing.
  const { type, id } = isRecord(target) ? target : { type: '', id: '' }
  const known = ownValue(ShareTargets, String(type))
  if (!known) return { ok: false, error: { code: 'UNSUPPORTED_TARGET', message: '不支持的分享目标' } }
  if (!isMainPageId(id)) return { ok: false, error: { code: 'INVALID_TARGET', message: '分享目标无效' } }
  return { ok: true, message: { title: known.title, path: nextPageUrl(known.section, { [known.idKey]: id }) } }
}

type ShownState = Pick<NextStore, 'currentPage' | 'session' | 'activeTab'>

function shownTarget({ currentPage, session, activeTab }: ShownState) {
  // Every page but the two libraries shares the conversation; before there is a session the id is
  // undefined, and the general link results.
  if (currentPage !== 'factors' && currentPage !== 'strategies') return { type: 'chat', id: session?.id }
  const type = currentPage === 'factors' ? 'factor' : 'strategy'
  // The active tab may be of the other library, whose id would make a dead link.
  return { type, id: activeTab?.kind === type ? activeTab.resourceId : undefined }
}

/** A link to what is on screen, or else to the app. */
export function shareMessageFor(shown: ShownState): ShareMessage {
  const resolution = resolveShareTarget(shownTarget(shown))
  return resolution.ok ? resolution.message : { title: 'Mirt AI 研究工作台', path: nextPageUrl() }
}
