/*
 * Builds the state of the account centre around a single visit, which its parts share. The start
 * of the visit reads activity and bills, its end marks measured positions as out of date, and a
 * change of account clears the banner. Components receive the result through an injection key.
 */
import { computed, inject, ref, watch, type InjectionKey } from 'vue'
import { usePageVisible } from '@/components/layout/usePageVisible'
import { useSidebarCollapsed } from '@/components/layout/useSidebarCollapsed'
import { useViewport } from '@/components/layout/useViewport'
import { useFontSizeStore } from '@/stores/fontSize'
import { useSectionVisit } from '@/stores/sectionVisit'
import { useActivity } from './activity/useActivity'
import { useBills } from './bills/useBills'
import { useOpenBill } from './bills/useOpenBill'
import { useSignOut } from './identity/useSignOut'

export interface NextProfileProps {
  /** It is the current section. */
  active?: boolean
  layoutWidth?: number
}

type ProfileScreen = ReturnType<typeof createProfileScreen>

export const profileScreenKey: InjectionKey<ProfileScreen> = Symbol('profile')

/** For the components into which the screen is cut. */
export function useProfileScreen(): ProfileScreen {
  return inject(profileScreenKey)!
}

/** The account centre's state: joins the modules and holds what crosses them. */
export function createProfileScreen(props: NextProfileProps) {
  const { width, height } = useViewport()
  const isSidebarCollapsed = useSidebarCollapsed()
  const fontSize = useFontSizeStore()
  const isPageVisible = usePageVisible()
  // A missing active counts as current; only an explicit false, or a hidden page, ends the visit.
  const visit = useSectionVisit(() => props.active !== false && isPageVisible.value)

  const banner = ref('')
  const activity = useActivity(visit)
  const bills = useBills(visit)
  const openBill = useOpenBill(visit, banner)
  // Tied to the section and not to the visit, so a question on screen survives the page being
  // hidden for a while.
  const signOut = useSignOut(() => props.active)

  /** Rises whenever things may have moved: what is placed by a measured position is out of date then. */
  const layoutVersion = ref(0)
  const scrollCount = ref(0)
  const noteLayoutChange = () => void layoutVersion.value++

  function loadProfileSources() {
    if (!visit.isActive.value) return
    banner.value = ''
    // Neither read is awaited. Each keeps its own loading and error state, so a failure of one
    // does not hold back the other.
    void activity.reload()
    void bills.reload('部分数据读取失败')
  }

  watch([width, height, isSidebarCollapsed, () => props.layoutWidth, () => fontSize.fontSize], noteLayoutChange)
  visit.onEnd(noteLayoutChange)
  visit.onAccountChange(() => (banner.value = ''))
  visit.onStart(loadProfileSources)

  // openBill is a reactive object, which unwraps its refs, so isReading is read without .value.
  const isBusy = computed(() => openBill.isReading)
  const { isActive } = visit
  return {
    isActive,
    isBusy,
    banner,
    layoutVersion,
    scrollCount,
    activity,
    bills,
    openBill,
    signOut,
    loadProfileSources,
  }
}
