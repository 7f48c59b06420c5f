/** Research tasks and the images that tools return. */
import type { TimelineBlock } from '@/services/api/records/runs'
import { filledText, objectOrEmpty } from '@/utils/values'
import { assignFields, idOf } from './fields'
import type { NumberedEvent, RunFold } from './runFold'

export function foldTask({ timeline }: RunFold, event: NumberedEvent): void {
  const task = objectOrEmpty(event.task)
  const id = `task:${idOf(task.run_id) ?? idOf(task.id) ?? idOf(event.task_id) ?? event.seq}`
  const slot = timeline.find(id) ?? timeline.append({ id, kind: 'task', seq: event.seq, content: '' })

  timeline.update(slot, {
    task,
    name: filledText(task.title) ?? filledText(event.title) ?? '研究任务',
    status: filledText(task.status) ?? filledText(event.status) ?? 'running',
  })
}

export function foldImages({ timeline }: RunFold, event: NumberedEvent): void {
  if (!Array.isArray(event.images)) return
  const callId = idOf(event.tool_call_id)

  event.images.map(objectOrEmpty).forEach((image, position) => {
    // The fallbacks keep ids unique: blocks with the same id would swallow each other in a merge.
    const id = `image:${callId ?? `seq-${event.seq}`}:${idOf(image.content_index) ?? position}`
    const block: TimelineBlock = { id, kind: 'image', seq: event.seq, image }
    timeline.append(assignFields(block, { tool_call_id: callId }))
  })
}
