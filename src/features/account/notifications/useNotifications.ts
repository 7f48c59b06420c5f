/*
 * Holds the list of notifications, pages through it by cursor and marks one row or all of them as
 * read. Loading and marking check the same guard, so an outcome that arrives after the visit has
 * ended changes nothing; the end of the visit lowers the busy flags in their place. The state is
 * built once and reaches the components through an injection key, so it has to be provided above
 * them.
 */
import { computed, inject, reactive, ref, shallowRef, type InjectionKey } from 'vue'
import { usePageVisible } from '@/components/layout/usePageVisible'
import { failureText } from '@/services/api/errorText'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { BillingNotification } from '@/services/api/records/billing'
import { useSectionVisit } from '@/stores/sectionVisit'
import { firstOfEach } from '@/utils/lists'
import { createCursorTrail } from '@/utils/paging'
import { filledText } from '@/utils/values'

type Notifications = ReturnType<typeof createNotifications>

export const notificationsKey: InjectionKey<Notifications> = Symbol('notifications')

/** For the components into which the centre is cut. */
export function useNotifications(): Notifications {
  return inject(notificationsKey)!
}

const PAGE_SIZE = 10

/**
 * A missing or unreadable count becomes 0, and a negative one is raised to 0.
 */
const unreadIn = (reply: { unread_count?: number }) => Math.max(0, Number(reply.unread_count) || 0)

/** The list of one opening of the notification centre. `onChanged` hears each successful mark. */
export function createNotifications(onChanged: () => void) {
  const isPageVisible = usePageVisible()
  const visit = useSectionVisit(() => isPageVisible.value)
  const guard = visit.createGuard()
  const advance = createCursorTrail()

  const items = shallowRef<BillingNotification[]>([])
  const nextCursor = ref('')
  /** Marking all reaches this far, so what arrived after the list was read stays unread. */
  const watermark = ref('')
  // Taken from each successful reply and not counted from the rows, so it does not depend on how
  // many pages are loaded.
  const unreadCount = ref(0)
  const isLoading = ref(true)
  const loadError = ref('')
  // Keeps its value after a failure, which tells whether loadError belongs to the first page or to
  // a further one.
  const wasLoadingMore = ref(false)
  const actionError = ref('')
  const markingId = ref('')
  const isMarkingAll = ref(false)
  let isLoaded = false

  // Without a watermark there is no bound to send, so marking all stays off even when there are
  // unread notifications.
  const canMarkAll = computed(() => unreadCount.value > 0 && watermark.value !== '' && !isMarkingAll.value)

  async function loadPage(before: string): Promise<void> {
    if (isLoading.value || !visit.isActive.value) return
    const isWanted = guard.capture()
    wasLoadingMore.value = before !== ''
    isLoading.value = true
    loadError.value = ''
    try {
      const reply = await GatewayApi.profile.notifications({ limit: PAGE_SIZE, before })
      if (!isWanted()) return
      const page = reply.notifications.map(item => ({ ...item, id: String(item.id) }))
      // Of a repeated id the first record stays: it may have been marked since the page was put together.
      items.value = firstOfEach(before ? [...items.value, ...page] : page, item => item.id)
      nextCursor.value = advance(before, reply.next_cursor)
      unreadCount.value = unreadIn(reply)
      // Only a read of the first page moves the bound. A further page leaves it, because newer
      // notifications that arrived meanwhile are not in the list.
      if (!before) watermark.value = filledText(reply.read_watermark) ?? ''
      isLoaded = true
    } catch (failure) {
      if (isWanted()) loadError.value = failureText(failure, '通知暂时无法加载')
    } finally {
      if (isWanted()) isLoading.value = false
    }
  }

  const loadFirst = () => loadPage('')
  const loadMore = () => nextCursor.value && loadPage(nextCursor.value)

  /** Without an id, every row. Answers whether the centre still waits for the outcome. */
  async function mark(request: Promise<{ unread_count?: number }>, fallback: string, id?: string): Promise<boolean> {
    const isWanted = guard.capture()
    actionError.value = ''
    try {
      const reply = await request
      if (!isWanted()) return false
      unreadCount.value = unreadIn(reply)
      const read_at = new Date().toISOString()
      // Rows already read keep their time. With an id only that row changes; without one, every
      // unread row in the list does.
      items.value = items.value.map(item => (item.read_at || (id && item.id !== id) ? item : { ...item, read_at }))
      onChanged()
    } catch (failure) {
      if (isWanted()) actionError.value = failureText(failure, fallback)
    }
    // True after a failure too, so the caller lowers its flag. False means the visit has ended:
    // onEnd has lowered the flag already, and a newer mark may have raised it since.
    return isWanted()
  }

  async function markRead({ id, read_at }: BillingNotification): Promise<void> {
    // markingId holds a single row, so a second mark is ignored until the first is settled.
    if (markingId.value || read_at) return
    markingId.value = id
    if (await mark(GatewayApi.profile.readNotification(id), '无法标记为已读', id)) markingId.value = ''
  }

  async function markAllRead(): Promise<void> {
    if (!canMarkAll.value) return
    isMarkingAll.value = true
    const request = GatewayApi.profile.readAllNotifications(watermark.value)
    if (await mark(request, '全部已读操作失败')) isMarkingAll.value = false
  }

  visit.onEnd(() => {
    // The outcome of a mark that was under way is unknown, so the list is read again.
    if (markingId.value || isMarkingAll.value) isLoaded = false
    // Calls still under way are no longer wanted and will not lower these flags themselves. Left
    // raised, they would block loading and marking in the next visit.
    isLoading.value = false
    markingId.value = ''
    isMarkingAll.value = false
  })
  visit.onAccountChange(() => {
    items.value = []
    nextCursor.value = ''
    watermark.value = ''
    unreadCount.value = 0
    loadError.value = ''
    actionError.value = ''
    isLoaded = false
  })
  // A list that was loaded and had no mark pending is kept when the user returns, with its pages
  // and cursor.
  visit.onStart(() => isLoaded || loadFirst())

  const state = { items, nextCursor, isLoading, loadError, wasLoadingMore, actionError, markingId, isMarkingAll }
  return reactive({ ...state, canMarkAll, loadFirst, loadMore, markRead, markAllRead })
}
