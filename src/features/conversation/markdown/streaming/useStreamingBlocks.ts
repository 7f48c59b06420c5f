import { computed, onBeforeUnmount, shallowRef, watch } from 'vue'
import { useColorTheme } from '@/components/colors/useColorTheme'
import { onPageShownChange } from '@/components/layout/pageShown'
import { createStreamParser, startsWithText, type BlockGroups } from './streamParser'

interface StreamedText {
  content: string
  streaming: boolean
  websiteSources?: readonly unknown[]
}

const PARSE_INTERVAL_MS = 80

/** The blocks of a text. Appended text is parsed at most every 80 ms and not on a hidden page; all else at once. */
export function useStreamingBlocks(text: StreamedText) {
  const theme = useColorTheme()
  // By value: a reloaded run brings the same sources in a new list.
  const sourcesKey = computed(() => JSON.stringify(text.websiteSources ?? []))
  const groups = shallowRef<BlockGroups>([])

  let reparse = createParser()
  let parsedContent = ''
  let parsedAt = 0
  let isPageShown = true
  let timer: ReturnType<typeof setTimeout> | undefined

  function createParser() {
    return createStreamParser({ theme: theme.value, websiteSources: text.websiteSources })
  }

  function cancelTimer() {
    clearTimeout(timer)
    timer = undefined
  }

  function parse() {
    cancelTimer()
    parsedContent = text.content
    groups.value = reparse(text.content, text.streaming)
    parsedAt = Date.now()
  }

  function scheduleParse() {
    if (!isPageShown || timer !== undefined || text.content === parsedContent) return
    // Never longer than the interval, also when the device's clock was set back.
    const waitMs = PARSE_INTERVAL_MS - Math.max(0, Date.now() - parsedAt)
    if (waitMs > 0) timer = setTimeout(parse, waitMs)
    else parse()
  }

  parse()
  watch([theme, sourcesKey], () => {
    reparse = createParser()
    parse()
  })
  watch([() => text.content, () => text.streaming], ([content, isStreaming], [before]) => {
    if (isStreaming && startsWithText(content, before)) scheduleParse()
    else parse()
  })
  onPageShownChange(isShown => {
    isPageShown = isShown
    if (isShown) scheduleParse()
    else cancelTimer()
  })
  onBeforeUnmount(cancelTimer)

  return groups
}
