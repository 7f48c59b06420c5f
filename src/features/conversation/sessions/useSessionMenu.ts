import { computed, inject, onScopeDispose, shallowRef, watch, type Ref } from 'vue'
import { comesFromTouch, contextMenuPoint, type GestureEvent } from '@/components/gestures/gestures'
import { useLongPress } from '@/components/gestures/useLongPress'
import {
  sessionMenuHostKey,
  type HostedMenuHandle,
  type HostedMenuRequest,
  type MenuPoint,
} from '@/components/menu/hostedMenu'
import { isH5Platform } from '@/platform/probes'
import type { SessionRecord } from '@/services/api/records/sessions'
import type { NextStore } from '@/stores/next'
import type { SessionActions } from './useSessionActions'

/** A touch browser sends a context-menu event of its own during a long press. */
const TOUCH_GUARD_MS = 1_500
/** The tap that ends a long press must not also open the session. */
const SWALLOW_TAP_MS = 500

interface Needs {
  /** Tells this list's requests from those of another. */
  listName: string
  actions: SessionActions
  isActive: Readonly<Ref<boolean>>
  isOperating: Readonly<Ref<boolean>>
  isSelecting: Readonly<Ref<boolean>>
}

/** The context menu of a session and the gestures that open it. The screen's host draws it, where there is one. */
export function useSessionMenu(next: NextStore, { listName, actions, isActive, isOperating, isSelecting }: Needs) {
  const host = inject(sessionMenuHostKey, null)
  const longPress = useLongPress(openAfterLongPress)
  const menu = shallowRef<{ id: string; session: SessionRecord; point: MenuPoint } | null>(null)
  let openings = 0
  let touchGuardUntil = 0
  let swallowedTap: { sessionId: string; until: number } | null = null

  const sessionId = computed(() => menu.value?.session.id)
  const isCloneBlocked = computed(
    () => next.busy || next.operationBusy || (next.running && next.session?.id === sessionId.value),
  )
  const request = computed<HostedMenuRequest | null>(() => {
    if (!menu.value) return null
    const items = [
      { key: 'rename', label: '重命名', icon: 'edit' },
      { key: 'clone', label: '复制会话', icon: 'copy', disabled: isCloneBlocked.value },
      { key: 'delete', label: '删除', icon: 'delete', danger: true },
    ]
    return { id: menu.value.id, point: menu.value.point, presentation: 'session', items }
  })
  /** What the list has to draw itself. */
  const ownRequest = computed(() => (host ? null : request.value))

  const handle: HostedMenuHandle = {
    closeHostedMenu(requestId) {
      if (menu.value?.id === requestId) menu.value = null
    },
    selectHostedMenu(requestId, key) {
      const action = actionFor(key)
      if (menu.value?.id !== requestId || !action) return
      const { session } = menu.value
      close()
      void action(session)
    },
  }

  function actionFor(key: string) {
    if (key === 'rename') return actions.rename
    if (key === 'delete') return actions.remove
    return key === 'clone' && !isCloneBlocked.value ? actions.clone : undefined
  }

  function handToHost() {
    if (request.value) host?.open(request.value, handle)
  }

  function open(session: SessionRecord, point: MenuPoint) {
    longPress.cancel()
    if (isSelecting.value || isOperating.value || sessionId.value === session.id) return
    menu.value = { id: `${listName}-${++openings}`, session, point }
    swallowedTap = { sessionId: session.id, until: Date.now() + SWALLOW_TAP_MS }
    handToHost()
  }

  function close() {
    longPress.cancel()
    const closing = menu.value
    menu.value = null
    if (closing) host?.close(closing.id)
  }

  function openAfterLongPress(id: string, point: MenuPoint) {
    const session = next.sessions.find(listed => listed.id === id)
    if (session) open(session, point)
  }

  function startTouch(session: SessionRecord, event: GestureEvent) {
    touchGuardUntil = Date.now() + TOUCH_GUARD_MS
    if (isSelecting.value || isOperating.value) longPress.cancel()
    else longPress.start(session.id, event)
  }

  function openByRightClick(session: SessionRecord, event: GestureEvent) {
    if (!isH5Platform() || Date.now() < touchGuardUntil || comesFromTouch(event)) return
    open(session, contextMenuPoint(event))
  }

  /** Whether a tap on this session is only the end of the gesture that opened its menu, however long that was held. */
  function swallowsTap(id: string): boolean {
    const isRecent = swallowedTap?.sessionId === id && Date.now() < swallowedTap.until
    if (isRecent) swallowedTap = null
    return isRecent || sessionId.value === id
  }

  watch(isCloneBlocked, handToHost)
  watch([isActive, isSelecting, () => next.generation], close)
  onScopeDispose(close)

  return {
    sessionId,
    ownRequest,
    handle,
    startTouch,
    moveTouch: longPress.move,
    cancelTouch: longPress.cancel,
    openByRightClick,
    swallowsTap,
  }
}
