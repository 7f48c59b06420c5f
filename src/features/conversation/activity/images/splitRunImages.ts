/** Which of a run's images are its results. */
import type { TimelineBlock } from '@/services/api/records/runs'
import { isRecord, recordsIn } from '@/utils/values'
import { workspaceImagePath } from './imagePaths'
import { runImageInfo } from './runImageInfo'

interface RunImages {
  runId: string
  blocks: readonly TimelineBlock[]
  /** The run's own id first. */
  runIds: readonly string[]
  readAttempts?: unknown
}

const callKey = (runId: unknown, callId: unknown) => JSON.stringify([runId, callId])

function readCallsOf({ runId, blocks, runIds, readAttempts }: RunImages): Set<string> {
  const attempts = recordsIn(readAttempts).map(attempt => callKey(attempt.run_id, attempt.tool_call_id))
  const calls = blocks
    .filter(block => block.kind === 'tool' && block.name === 'read' && block.tool_call_id)
    .map(block => callKey(runIds.find(id => block.id.startsWith(`${id}:tool:`)) ?? runId, block.tool_call_id))
  return new Set([...attempts, ...calls])
}

/** Of the calls that wrote one file, the images of the latest. */
function latestCall(versions: TimelineBlock[], keyOf: (block: TimelineBlock) => string): TimelineBlock[] {
  const calls = new Map<string, TimelineBlock[]>()
  for (const block of versions) {
    if (isRecord(block.image) && 'image_id' in block.image)
      calls.set(keyOf(block), [...(calls.get(keyOf(block)) ?? []), block])
  }
  const seqOf = (call: TimelineBlock[]) => Math.max(...call.map(block => Number(block.seq) || 0))
  return [...calls.values()].reduce((latest, call) => (seqOf(call) >= seqOf(latest) ? call : latest), [])
}

/** The delivered images in display order. A file that was written several times shows once, where it first appeared. */
export function splitRunImages(run: RunImages): TimelineBlock[] {
  const images = run.blocks.filter(block => block.kind === 'image')
  if (images.length === 0) return []

  const readCalls = readCallsOf(run)
  const keyOf = (block: TimelineBlock) => callKey(block.image_run_id || run.runId, block.tool_call_id || block.id)
  const pathOf = (block: TimelineBlock) => workspaceImagePath(block.image_source_path)
  function isRead(block: TimelineBlock): boolean {
    if (block.name) return block.name === 'read'
    return (Boolean(block.tool_call_id) && readCalls.has(keyOf(block))) || pathOf(block) !== undefined
  }

  const made = images.filter(block => !isRead(block))
  const paths = made.map(pathOf)
  return made.flatMap((block, index) => {
    const path = paths[index]
    if (path === undefined) return [block]
    if (paths.indexOf(path) < index) return []
    return latestCall(
      made.filter((_, other) => paths[other] === path),
      keyOf,
    )
  })
}

/** Drops images that were reported twice. Malformed ones all stay, to be shown as such. */
export function withoutRepeatedImages(blocks: TimelineBlock[], runId: string): TimelineBlock[] {
  const seen = new Set<string>()
  return blocks.filter(block => {
    const info = runImageInfo(block, runId)
    if (!info) return true
    const key = JSON.stringify([
      info.runId,
      block.tool_call_id || block.id,
      info.contentIndex,
      info.imageId ?? info.errorCode,
    ])
    return !seen.has(key) && seen.add(key)
  })
}
