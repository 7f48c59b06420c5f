import { attempt } from '@/utils/attempt'

/** Lets the native app turn with the device again. Elsewhere nothing locks it. */
export function unlockOrientation(): void {
  attempt(() => plus.screen.unlockOrientation())
}
