import { inject, type InjectionKey } from 'vue'
import type { ElementRect } from '@/platform/screen/window'
import { ignore } from '@/utils/attempt'
import type { TurnActions } from '../turns/useTurnActions'
import type { TurnView } from '../turns/views/turnView'
import type { useLiveConnection } from './useLiveConnection'
import type { useMetricsPopup } from './useMetricsPopup'

/** What the rows of the thread share. Each row reads only what concerns its own turn, and is drawn again only for that. */
interface ThreadContext {
  turnOf(id: string): TurnView | undefined
  actions: TurnActions
  connection: ReturnType<typeof useLiveConnection>
  metrics: ReturnType<typeof useMetricsPopup>
  sizes: { readonly chatWidth: number; readonly keyboardHeight: number }
  /** The part of the thread that is in view. */
  measureView(): Promise<ElementRect | null>
  /** Something in a row has changed its height. */
  reportLayout(): void
  /** The user has opened a part of a row to read it. Following the end would carry it out of sight. */
  reportUnfolding(): void
}

export const ThreadContextKey: InjectionKey<ThreadContext> = Symbol('thread')

export function useThread(): ThreadContext {
  const thread = inject(ThreadContextKey)
  if (!thread) throw new Error('useThread needs a thread around it')
  return thread
}

/** For what can be unfolded, also where no thread is around it. */
export function useUnfoldingReport(): () => void {
  return inject(ThreadContextKey, undefined)?.reportUnfolding ?? ignore
}
