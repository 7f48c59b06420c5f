import type { Ref } from 'vue'
import type { RequestGuard } from '@/stores/requestGuard'

/** What every part of the screen that belongs to the selected account is handed. */
export interface AccountScope {
  /** Empty while none is selected. */
  id: Readonly<Ref<string>>
  /** The screen can be seen and an account is selected. Nothing is requested otherwise. */
  canLoad(): boolean
  /** Its answers are wanted until the screen goes out of sight, or the user or the account changes. */
  createGuard(): RequestGuard
  /** Whenever those answers stop being wanted: the place to clear the marks of loads that will never end. */
  onInterrupt(settle: () => void): void
  /** At once when another account is selected, so that nothing of the last one is ever drawn under it. */
  onChange(forget: () => void): void
}
