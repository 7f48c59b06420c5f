/*
 * Serves what an open session shows: its snapshot, pages of turns, the detailed process of one
 * turn, its outputs and its images, and also stores ratings. Reads are computed from the session
 * and its runs, with `reduceRun` rebuilding a run's timeline. Turn and process pages are tied to
 * the path revision, because positions taken on one path would point at other turns after a resend
 * or a retry.
 */
import { fieldsOf, invalid, textField } from '../../core/body'
import { Bytes, Refusal } from '../../core/routes'
import type { Area } from '../area'
import { cursorParts, limitOf } from '../../core/paging'
import { ChartImage, chartBytes } from '../scripts/chartImage'
import { pathRevisionOf, type Session } from '../state'
import { outputsOf, reduceRun, snapshotOf, turnRecord } from '../views'

const PROCESS_KINDS = ['thinking', 'tool', 'compaction']

/**
 * A missing `path_revision` arrives as null and is refused like an outdated one.
 */
function requireCurrentPath(session: Session, pathRevision: string | null): void {
  if (pathRevision !== pathRevisionOf(session)) throw new Refusal(409, 'session_path_changed', '会话路径已变化')
}

/** Reading an open session, and rating its answers. */
export function serveSession({ routes, state }: Area): void {
  routes.add('GET', 'sessions/:id', call => snapshotOf(state.sessionOf(call)))

  routes.add('GET', 'sessions/:id/turns', call => {
    const session = state.sessionOf(call)
    const pathRevision = pathRevisionOf(session)
    // The first page has no cursor, so the current revision stands in and passes the check, while
    // `before` stays undefined.
    const [cursorPath, before] = cursorParts(call.query, 'before', /^(\w+)-(\d+)$/) ?? [pathRevision]
    requireCurrentPath(session, cursorPath)
    // Pages run from the newest turns backwards, with each page in its original order. With 45
    // turns and a limit of 20 the slices are 25 to 45, 5 to 25 and 0 to 5, and the last has no
    // cursor.
    const to = Number(before ?? session.turns.length)
    const from = Math.max(0, to - limitOf(call.query, 20))
    return {
      turns: session.turns.slice(from, to).map(turn => turnRecord(session, turn)),
      next_cursor: from > 0 ? `${pathRevision}-${from}` : null,
      has_more: from > 0,
      path_revision: pathRevision,
    }
  })

  routes.add('GET', 'sessions/:id/turns/:turnId/process', call => {
    const session = state.sessionOf(call)
    requireCurrentPath(session, call.query.get('path_revision'))
    const turn = session.turns.find(candidate => candidate.id === call.params.turnId)
    if (!turn) throw new Refusal(404, 'turn_not_found', '对话轮次不存在')

    const blocks = reduceRun(turn.run).timeline ?? []
    const from = Number(cursorParts(call.query, 'cursor', /^b(\d+)$/)?.[0] ?? 0)
    // Unlike the turns, blocks are paged forwards. With 250 blocks and a limit of 100 the cursors
    // are `b100`, `b200` and then null.
    const to = from + limitOf(call.query, 100)
    const timeline = blocks.slice(from, to)
    // Filtered after the page is cut, so `process` may hold fewer blocks than the limit, or none,
    // while more pages follow.
    const process = timeline.filter(block => PROCESS_KINDS.includes(block.kind))
    return {
      root_turn_id: turn.id,
      path_revision: pathRevisionOf(session),
      segments: [{ run_id: turn.run.id, process, timeline }],
      has_more: to < blocks.length,
      next_cursor: to < blocks.length ? `b${to}` : null,
    }
  })

  routes.add('GET', 'sessions/:id/resources', call => {
    const session = state.sessionOf(call)
    return { ...outputsOf(session), path_revision: pathRevisionOf(session) }
  })

  routes.add('GET', 'runs/:runId/images/:imageId', ({ user, params }) => {
    const blocks = reduceRun(state.ownRun(user.id, params.runId)).timeline ?? []
    const isShown = blocks.some(block => block.image?.image_id === params.imageId)
    // Knowing the image id is not enough: the image must also appear in the timeline of this run,
    // which was looked up for the requesting user.
    if (!isShown || params.imageId !== ChartImage.image_id) throw new Refusal(404, 'not_found', '图片不存在')
    return new Bytes(ChartImage.mime_type, chartBytes)
  })

  routes.add('PUT', 'sessions/:id/feedback', call => {
    const session = state.sessionOf(call)
    const fields = fieldsOf(call.body)
    const { rating } = fields
    // Null is a valid rating and is stored like the others, but leaving the field out is an error.
    if (rating !== 'up' && rating !== 'down' && rating !== null) throw invalid('rating')
    const key = fields.run_id === undefined ? 'message_id' : 'run_id'
    const id = textField(fields, key)
    const turn = session.turns.find(({ run, messages }) =>
      key === 'run_id' ? run.id === id : messages.some(message => message.id === id),
    )
    if (!turn) throw new Refusal(404, 'not_found', '要评价的回答不存在')
    // Replaces an earlier rating of the same target instead of adding a second. Ratings by run and
    // by message have different keys and stand side by side.
    turn.feedback = [...turn.feedback.filter(held => held[key] !== id), { [key]: id, rating }]
    return {}
  })
}
