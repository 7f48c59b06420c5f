/*
 * Turns what the app does with a conversation into gateway calls: listing, sending, queue control,
 * answering user inputs, context jobs and marking as read. A method builds its path, with ids put
 * in through `at`, and passes it to `apiGet`, `apiSend` or `apiDelete`. Except for `create`,
 * `queue` and `userInputs`, the result then goes through a reader, so a reader that throws rejects
 * the promise the caller holds. The object keeps no state between calls: cursors, revisions and
 * request ids come from the caller each time.
 */
import { acknowledged } from '../listReply'
import { readSessionCosts } from '../records/costs'
import { readActivities, readSessionList } from './sessionListReplies'
import type { DeliveryMode, Feedback, MessageConfig, UserInputAnswer } from '../records/sessions'
import { apiDelete, apiGet, apiSend, at, type Query } from './calls'
import {
  readAnswer,
  readContextJob,
  readProcessPage,
  readReadMark,
  readResources,
  readSessionContext,
  readSnapshot,
  readStart,
  readSubmission,
  readTurnsPage,
} from './sessionReplies'

interface ContextJobRequest {
  request_id: string
  expected_revision: number
}

/** The body of a message that starts, continues, edits or retries a conversation. */
function buildMessageBody(text: string, requestId: string, config: MessageConfig, deliveryMode?: DeliveryMode) {
  // The defaults cover only absent lists, so that the length checks below can run; a null list
  // would not get one and would throw there.
  const { model_id, thinking_level, workspace_references: files = [], asset_references: assets = [] } = config
  // Optional keys are left out rather than sent empty: without thinking level, mode and references
  // the body holds just `text`, `request_id` and `model_id`. References are cut down to the
  // members that identify them, so a `name` or `title` kept for display is not sent.
  return {
    text,
    request_id: requestId,
    model_id,
    ...(thinking_level ? { thinking_level } : {}),
    ...(deliveryMode ? { delivery_mode: deliveryMode } : {}),
    ...(files.length ? { workspace_references: files.map(({ kind, path }) => ({ kind, path })) } : {}),
    ...(assets.length ? { asset_references: assets.map(({ kind, id }) => ({ kind, id })) } : {}),
  }
}

export const sessions = {
  list: (q = '', cursor?: string | null) =>
    apiGet('sessions', { limit: 30, q: q.trim(), cursor }).then(readSessionList),
  create: () => apiSend('sessions', {}),
  start: (text: string, requestId: string, config: MessageConfig, mode: DeliveryMode = 'queue') =>
    apiSend('sessions/start', buildMessageBody(text, requestId, config, mode)).then(readStart),
  snapshot: (id: string) => apiGet(at`sessions/${id}`).then(readSnapshot),
  // `query` is spread last, so the caller's limit wins: `{ limit: 50 }` asks for 50 turns, not 20.
  // `turnProcess` works the same way from 100.
  turns: (id: string, query: Query = {}) =>
    apiGet(at`sessions/${id}/turns`, { limit: 20, ...query }).then(readTurnsPage),
  turnProcess: (id: string, turnId: string, query: Query) =>
    apiGet(at`sessions/${id}/turns/${turnId}/process`, { limit: 100, ...query }).then(readProcessPage),
  send: (id: string, text: string, requestId: string, config: MessageConfig, mode: DeliveryMode = 'queue') =>
    apiSend(at`sessions/${id}/messages`, buildMessageBody(text, requestId, config, mode)).then(readSubmission),
  update: (id: string, body: { title?: string; pinned?: boolean }) =>
    apiSend(at`sessions/${id}`, body, 'PATCH').then(acknowledged),
  remove: (id: string) => apiDelete(at`sessions/${id}`).then(acknowledged),

  // No reader here, so the caller must check the reply before using it, as with `userInputs`.
  queue: (id: string) => apiGet(at`sessions/${id}/queue`),
  cancelQueued: (id: string, queueId: string) => apiDelete(at`sessions/${id}/queue/${queueId}`).then(acknowledged),
  steerQueued: (id: string, queueId: string) => apiSend(at`sessions/${id}/queue/${queueId}/steer`).then(acknowledged),
  resumeQueue: (id: string) => apiSend(at`sessions/${id}/queue/resume`).then(acknowledged),
  abort: (id: string, body?: { user_input_id: string; version: number }) =>
    apiSend(at`sessions/${id}/abort`, body).then(acknowledged),

  userInputs: (id: string) => apiGet(at`sessions/${id}/user-inputs`),
  // `requestId` picks the user input in the path, while `body.request_id` travels as a separate
  // value; the two are not compared here.
  answerUserInput: (
    id: string,
    requestId: string,
    body: { version: number; request_id: string; answers: Record<string, UserInputAnswer> },
  ) => apiSend(at`sessions/${id}/user-inputs/${requestId}/answer`, body).then(readAnswer),

  operation: (id: string, body: { action: 'clone' | 'fork'; request_id: string; through_turn_id?: string }) =>
    apiSend(at`sessions/${id}/operations`, body).then(readSubmission),
  // Same body as `retry`; only the end of the path tells them apart. Neither passes a delivery
  // mode, so `delivery_mode` is absent, whereas `start` and `send` fall back to "queue".
  resend: (id: string, messageId: string, text: string, requestId: string, config: MessageConfig) =>
    apiSend(at`sessions/${id}/messages/${messageId}/resend`, buildMessageBody(text, requestId, config)).then(
      readSubmission,
    ),
  retry: (id: string, messageId: string, text: string, requestId: string, config: MessageConfig) =>
    apiSend(at`sessions/${id}/messages/${messageId}/retry`, buildMessageBody(text, requestId, config)).then(
      readSubmission,
    ),
  feedback: (id: string, body: Feedback) => apiSend(at`sessions/${id}/feedback`, body, 'PUT').then(acknowledged),

  context: (id: string) => apiGet(at`sessions/${id}/context`).then(readSessionContext),
  costs: (id: string) => apiGet(at`sessions/${id}/costs`).then(readSessionCosts),
  ensureContext: (id: string, body: ContextJobRequest) =>
    apiSend(at`sessions/${id}/context/ensure`, body).then(readContextJob),
  restoreContext: (id: string, body: ContextJobRequest) =>
    apiSend(at`sessions/${id}/context/restore`, body).then(readContextJob),
  // Addressed by the job's id alone, without the session. The reader is shared with
  // `ensureContext` and `restoreContext`, so all three give the same shape.
  contextJob: (jobId: string) => apiGet(at`session-context-jobs/${jobId}`).then(readContextJob),

  resources: (id: string) => apiGet(at`sessions/${id}/resources`).then(readResources),
  activity: (ids: string[]) => apiSend('sessions/activity', { session_ids: ids }).then(readActivities),
  read: (id: string, seq: number) => apiSend(at`sessions/${id}/read`, { completion_seq: seq }).then(readReadMark),
}
