import type { TimelineBlock } from '@/services/api/records/runs'
import type { TurnProcessPage } from '@/services/api/records/sessions'
import { uniqueBy } from '@/utils/lists'
import { recordsIn } from '@/utils/values'

type Segment = TurnProcessPage['segments'][number]

/** Of two blocks with one id the later wins, in the place of the earlier. */
function joinTimelines(first?: TimelineBlock[], second?: TimelineBlock[]): TimelineBlock[] {
  const blocks = [...recordsIn(first), ...recordsIn(second)]
  return uniqueBy(blocks, (block, position) => block.id ?? `${block.seq}:${position}`)
}

/** The new page, with the segments of the pages before it. */
export function withEarlierPages(page: TurnProcessPage, earlier?: TurnProcessPage): TurnProcessPage {
  const segments = new Map<string, Segment>()
  for (const segment of [...(earlier?.segments ?? []), ...page.segments]) {
    const known = segments.get(segment.run_id)
    segments.set(segment.run_id, {
      ...segment,
      timeline: joinTimelines(known?.timeline, segment.timeline),
      process: [...recordsIn(known?.process), ...recordsIn(segment.process)],
    })
  }
  return { ...page, segments: [...segments.values()] }
}

/** How far the process of one turn has been read. */
export interface ProcessState {
  page?: TurnProcessPage
  isLoading?: boolean
  error?: string
}
