/*
 * Turns touches, context menu events and taps on a row into an offer to reference the item or into
 * opening it. A long press or a context menu sets `offer`, which is either announced to a host
 * through the `menu` event or left for the pane to draw; accepting it emits `reference`. `held`
 * carries a completed long press over to the tap that follows, so `startTouch`, `endTouch` and
 * `openItem` rely on arriving in that order.
 */
import { computed, onBeforeUnmount, shallowRef, watch, type Ref } from 'vue'
import { comesFromTouch, contextMenuPoint, type GestureEvent } from '@/components/gestures/gestures'
import { useLongPress } from '@/components/gestures/useLongPress'
import type { HostedMenuHandle, MenuPoint } from '@/components/menu/hostedMenu'
import { isH5Platform } from '@/platform/probes'
import type { LibraryItem, NextWorkbenchNavigatorEvents, NextWorkbenchNavigatorProps } from '../contracts'

const HOLD_MS = 2_000
/** The tap that ends a long press must not also open the item. */
const SWALLOW_TAP_MS = 1_000

interface Needs {
  props: Readonly<NextWorkbenchNavigatorProps>
  emit: NextWorkbenchNavigatorEvents
  items: Readonly<Ref<readonly LibraryItem[]>>
  isShown: Readonly<Ref<boolean>>
}

/** The menu that references an item in the chat, the gestures that open it, and the plain tap that opens the item. */
export function useReferenceMenu({ props, emit, items, isShown }: Needs) {
  /** Without a menu id the pane draws the offer itself. */
  const offer = shallowRef<{ itemId: string; menuId?: string } | null>(null)
  const longPress = useLongPress(offerAfterLongPress, HOLD_MS)
  let held: { itemId: string; swallowsTapUntil: number } | null = null
  let isFingerDown = false
  // Keeps menu ids distinct even when two open within the same millisecond.
  let openings = 0

  const itemOf = (id?: string) => items.value.find(item => item.id === id)

  function hideOffer() {
    const wasHosted = offer.value?.menuId !== undefined
    offer.value = null
    if (wasHosted) emit('menu', null)
  }

  function showOffer(itemId: string, point: MenuPoint) {
    const menuId = props.menuHosted ? `${props.kind}-${Date.now()}-${++openings}` : undefined
    offer.value = { itemId, menuId }
    if (menuId) emit('menu', { id: menuId, items: [{ key: 'reference', label: '引用到对话', icon: 'chat' }], point })
  }

  function acceptOffer() {
    // Looked up before `hideOffer` clears the id it depends on.
    const item = itemOf(offer.value?.itemId)
    hideOffer()
    if (item) emit('reference', item)
  }

  function offerAfterLongPress(itemId: string, point: MenuPoint) {
    // The item may have left the list while the finger was resting on it.
    if (!itemOf(itemId)) return
    // No limit while the finger is down. `endTouch` replaces it with the release time plus one
    // second: after a release at 5,000 ms, a tap at 5,999 is swallowed and one at 6,000 opens the
    // item.
    held = { itemId, swallowsTapUntil: Infinity }
    showOffer(itemId, point)
  }

  /** For a mouse and the menu key. A touch browser sends the same event early in a long press. */
  function offerOnContextMenu(itemId: string, event: GestureEvent) {
    if (isH5Platform() && !isFingerDown && !comesFromTouch(event)) showOffer(itemId, contextMenuPoint(event))
  }

  function reset() {
    longPress.cancel()
    hideOffer()
    held = null
  }

  function startTouch(itemId: string, event: GestureEvent) {
    reset()
    isFingerDown = true
    if (isShown.value) longPress.start(itemId, event)
  }

  function endTouch() {
    longPress.cancel()
    isFingerDown = false
    if (held) held.swallowsTapUntil = Date.now() + SWALLOW_TAP_MS
  }

  function cancelTouch() {
    endTouch()
    // A cancelled touch takes back an offer that its long press has already made.
    if (held) reset()
  }

  function openItem(item: LibraryItem) {
    const endsLongPress = held?.itemId === item.id && Date.now() < held.swallowsTapUntil
    // Cleared by the first tap of any item, so one long press swallows at most one tap.
    held = null
    if (endsLongPress) return
    hideOffer()
    emit('open', item)
  }

  const handle: HostedMenuHandle = {
    selectHostedMenu(id, key) {
      if (offer.value?.menuId === id && key === 'reference') acceptOffer()
    },
    closeHostedMenu(id) {
      // Doesn't go through `hideOffer`, which would emit `menu` with null back to the host that
      // reported the closing.
      if (offer.value?.menuId === id) offer.value = null
    },
  }

  // An offer must not outlive the list it was made for.
  watch([isShown, () => props.scope, () => props.kind], reset)
  onBeforeUnmount(reset)

  return {
    targetId: computed(() => offer.value?.itemId),
    isOfferInline: computed(() => offer.value !== null && offer.value.menuId === undefined),
    handle,
    acceptOffer,
    hideOffer,
    offerOnContextMenu,
    startTouch,
    moveTouch: longPress.move,
    endTouch,
    cancelTouch,
    openItem,
  }
}
