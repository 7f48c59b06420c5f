import { computed, ref, watch } from 'vue'
import { useAuthStore } from './auth'
import { useNextStore } from './next'
import { useRequestGuard } from './requestGuard'

export type SectionVisit = ReturnType<typeof useSectionVisit>

/**
 * For a section that reads everything anew each time the user comes to it. A visit ends when the section goes out of
 * sight or the account changes, and with it ends the interest in every answer that is still on its way.
 * `isInSight` must be false until the section is mounted, as `usePageVisible` is: the first visit starts with that change.
 */
export function useSectionVisit(isInSight: () => boolean) {
  const auth = useAuthStore()
  const next = useNextStore()

  // Signing out clears the store first and the session a moment later. A load in between would be answered with 401.
  const isActive = computed(() => isInSight() && auth.session !== null && next.userId !== '')
  // Not the access token: the same user may get another one while a form is being filled in.
  const account = [() => next.generation, () => next.userId, () => auth.session?.user.id]

  // Counted, so that leaving and returning within one tick is noticed as well.
  const visitCount = ref(0)
  // A new access token fails the loads that are under way, so they begin anew.
  watch([isActive, ...account, () => auth.session?.accessToken], () => visitCount.value++, { flush: 'sync' })

  return {
    isActive,
    /** One for each thing that loads by itself. Not for what the user does: a look at another window would undo it. */
    createGuard: () => useRequestGuard(() => visitCount.value),
    /** The place to forget what was read. It runs at once, so before the next visit loads. */
    onAccountChange: (forget: () => void) => void watch(account, forget, { flush: 'sync' }),
    /** The place to clear the flags of dropped requests. It runs at once, so before the next visit loads. */
    onEnd: (settle: () => void) => void watch(visitCount, settle, { flush: 'sync' }),
    onStart: (load: () => unknown) => void watch(visitCount, () => isActive.value && load()),
  }
}
