import { inject, provide, type InjectionKey } from 'vue'
import type { Reference } from '../../model/referenceLinks'

/** What the objects of a text tell its root, however deep in a table or a list they sit. */
interface MarkdownEvents {
  open(reference: Reference): void
  reportLayout(): void
}

const EventsKey: InjectionKey<MarkdownEvents> = Symbol('markdown events')

export function provideMarkdownEvents(events: MarkdownEvents): void {
  provide(EventsKey, events)
}

export function useMarkdownEvents(): MarkdownEvents {
  return inject(EventsKey)!
}
