import { attempt } from '@/utils/attempt'

/** What the platforms tell about an open page; none of them has every field. */
interface OpenPage {
  route?: unknown
  options?: Record<string, unknown>
  $page?: { route?: unknown; fullPath?: unknown; options?: Record<string, unknown> }
  $getAppWebview?: () => PlusWebviewWebviewObject
}

/** Bottom page first; empty before the first page exists and when the stack cannot be read. */
export function openPages(): OpenPage[] {
  return attempt<OpenPage[]>(() => getCurrentPages()) ?? []
}

export function topPage(): OpenPage | undefined {
  const pages = openPages()
  return pages[pages.length - 1]
}

/** A value of the top page's query, for components that appear too late for the load hook. It may still be encoded. */
export function topPageOption(key: string): unknown {
  const page = topPage()
  return page?.options?.[key] ?? page?.$page?.options?.[key]
}
