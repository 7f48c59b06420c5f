/*
 * Reads one bill at a time, and only while the visit is active. A guard ties each reply to the
 * visit, so a late one opens nothing after the user has left.
 */
import { reactive, ref, shallowRef, type Ref } from 'vue'
import { failureText } from '@/services/api/errorText'
import { GatewayApi } from '@/services/api/gatewayApi'
import type { BillingEntry } from '@/services/api/records/billing'
import type { SectionVisit } from '@/stores/sectionVisit'

/** The bill whose details are shown. A failure to read it goes to the screen's banner. */
export function useOpenBill(visit: SectionVisit, banner: Ref<string>) {
  const guard = visit.createGuard()
  const entry = shallowRef<BillingEntry | null>(null)
  const isReading = ref(false)

  async function open(id: string): Promise<void> {
    if (isReading.value || !visit.isActive.value) return
    const isWanted = guard.begin()
    isReading.value = true
    banner.value = ''
    try {
      const reply = await GatewayApi.profile.bill(id)
      if (isWanted()) entry.value = reply
    } catch (failure) {
      if (isWanted()) banner.value = failureText(failure, '个人中心请求失败')
    } finally {
      if (isWanted()) isReading.value = false
    }
  }

  function close() {
    entry.value = null
  }

  visit.onEnd(() => {
    // Once the visit is over, the finally block of a pending read leaves this flag alone. If it
    // were not lowered here, open would refuse every later bill.
    isReading.value = false
    close()
  })

  return reactive({ entry, isReading, open, close })
}
