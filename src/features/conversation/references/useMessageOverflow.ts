import { getCurrentInstance, onBeforeUnmount, onMounted, ref, watch } from 'vue'
import { measureElement, positiveLength } from '@/platform/screen/window'
import { uniqueId } from '@/utils/uniqueId'

interface MeasuredMessage {
  content: string
  collapsible: boolean
  layoutWidth?: number
  active: boolean
}

/** Lets a burst of layout changes end first. */
const MEASURE_DELAY_MS = 64
const ROUNDING_SLACK = 0.5

/** Whether the element `textId` is taller than the element `limitId`. */
export function useMessageOverflow(message: MeasuredMessage) {
  const textId = uniqueId('mirt-message-text')
  const limitId = `${textId}-limit`
  const owner = getCurrentInstance()?.proxy
  const isOverflowing = ref(false)
  /** Also true when the measuring has failed. */
  const isMeasured = ref(false)

  let currentPass = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  function cancel() {
    currentPass++
    clearTimeout(timer)
  }

  async function heightOf(id: string) {
    return positiveLength((await measureElement(id, owner))?.height)
  }

  async function measure(pass: number) {
    const [text, limit] = await Promise.all([heightOf(textId), heightOf(limitId)])
    if (pass !== currentPass) return
    isMeasured.value = true
    if (text && limit) isOverflowing.value = text > limit + ROUNDING_SLACK
  }

  function measureSoon() {
    cancel()
    if (message.collapsible && message.active) timer = setTimeout(() => measure(currentPass), MEASURE_DELAY_MS)
  }

  watch(
    () => message.content,
    () => (isOverflowing.value = false),
  )
  watch(
    [() => message.content, () => message.collapsible, () => message.layoutWidth, () => message.active],
    measureSoon,
    { flush: 'post' },
  )
  onMounted(measureSoon)
  onBeforeUnmount(cancel)

  return { textId, limitId, isOverflowing, isMeasured }
}
