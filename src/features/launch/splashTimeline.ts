import { isWeixinPlatform } from '@/platform/probes'
import { splashDurationMs } from '@/stores/launch'
import { clamp } from '@/utils/values'

/** When each piece of the wordmark begins to move, in milliseconds from the start of the splash. */
interface SplashTimeline {
  firstLetter: number
  group: number
  groupedLetters: number[]
}

const WeixinTimeline: SplashTimeline = { firstLetter: 0, group: 1800, groupedLetters: [1800, 2200, 2600] }
const DefaultTimeline: SplashTimeline = { firstLetter: 0, group: 1300, groupedLetters: [1300, 1700, 2100] }

/** The delays for a splash that appears after the first one. A negative delay starts its animation part-way. */
export function splashDelays(elapsedMs: number): SplashTimeline {
  const timeline = isWeixinPlatform() ? WeixinTimeline : DefaultTimeline
  const offset = clamp(elapsedMs, 0, splashDurationMs())
  return {
    firstLetter: timeline.firstLetter - offset,
    group: timeline.group - offset,
    groupedLetters: timeline.groupedLetters.map(delay => delay - offset),
  }
}
