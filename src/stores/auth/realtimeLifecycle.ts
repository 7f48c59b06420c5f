import { ignore } from '@/utils/attempt'

interface RealtimeLifecycle {
  start(): unknown
  stop(): void
}

/** How signing in and out reach the realtime client. The root component fills it. */
export const realtimeLifecycle: RealtimeLifecycle = { start: ignore, stop: ignore }
