import { readSessionCosts } from '../records/costs'
import { readActivities, readSessionList } from '../records/sessionList'
import type {
  AnswerReply,
  BranchReply,
  DeliveryMode,
  Feedback,
  MessageConfig,
  SessionActivity,
  SessionContext,
  SessionResourcesReply,
  SessionSnapshot,
  StartReply,
  SubmissionReply,
  TurnProcessPage,
  UserInputAnswer,
} from '../records/sessions'
import { readTurnsPage } from '../records/turnsPage'
import { apiDelete, apiGet, apiSend, at, type Query } from './calls'

interface ContextJobRequest {
  request_id: string
  expected_revision: number
}

/** The body of a message that starts, continues, edits or retries a conversation. */
export function buildMessageBody(text: string, requestId: string, config: MessageConfig, deliveryMode?: DeliveryMode) {
  const { model_id, thinking_level, workspace_references: files = [], asset_references: assets = [] } = config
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
    apiSend<StartReply>('sessions/start', buildMessageBody(text, requestId, config, mode)),
  snapshot: (id: string) => apiGet<SessionSnapshot>(at`sessions/${id}`),
  turns: (id: string, query: Query = {}) =>
    apiGet(at`sessions/${id}/turns`, { limit: 20, ...query }).then(readTurnsPage),
  turnProcess: (id: string, turnId: string, query: Query) =>
    apiGet<TurnProcessPage>(at`sessions/${id}/turns/${turnId}/process`, { limit: 100, ...query }),
  send: (id: string, text: string, requestId: string, config: MessageConfig, mode: DeliveryMode = 'queue') =>
    apiSend<SubmissionReply>(at`sessions/${id}/messages`, buildMessageBody(text, requestId, config, mode)),
  update: (id: string, body: { title?: string; pinned?: boolean }) => apiSend(at`sessions/${id}`, body, 'PATCH'),
  remove: (id: string) => apiDelete(at`sessions/${id}`),

  queue: (id: string) => apiGet(at`sessions/${id}/queue`),
  cancelQueued: (id: string, queueId: string) => apiDelete(at`sessions/${id}/queue/${queueId}`),
  steerQueued: (id: string, queueId: string) => apiSend(at`sessions/${id}/queue/${queueId}/steer`),
  resumeQueue: (id: string) => apiSend(at`sessions/${id}/queue/resume`),
  abort: (id: string, body?: { user_input_id: string; version: number }) => apiSend(at`sessions/${id}/abort`, body),

  userInputs: (id: string) => apiGet(at`sessions/${id}/user-inputs`),
  answerUserInput: (
    id: string,
    requestId: string,
    body: { version: number; request_id: string; answers: Record<string, UserInputAnswer> },
  ) => apiSend<AnswerReply>(at`sessions/${id}/user-inputs/${requestId}/answer`, body),

  operation: (id: string, body: { action: 'clone' | 'fork'; request_id: string; through_turn_id?: string }) =>
    apiSend<BranchReply>(at`sessions/${id}/operations`, body),
  resend: (id: string, messageId: string, text: string, requestId: string, config: MessageConfig) =>
    apiSend<BranchReply>(at`sessions/${id}/messages/${messageId}/resend`, buildMessageBody(text, requestId, config)),
  retry: (id: string, messageId: string, text: string, requestId: string, config: MessageConfig) =>
    apiSend<BranchReply>(at`sessions/${id}/messages/${messageId}/retry`, buildMessageBody(text, requestId, config)),
  feedback: (id: string, body: Feedback) => apiSend(at`sessions/${id}/feedback`, body, 'PUT'),

  context: (id: string) => apiGet<SessionContext>(at`sessions/${id}/context`),
  costs: (id: string) => apiGet(at`sessions/${id}/costs`).then(readSessionCosts),
  ensureContext: (id: string, body: ContextJobRequest) => apiSend(at`sessions/${id}/context/ensure`, body),
  restoreContext: (id: string, body: ContextJobRequest) => apiSend(at`sessions/${id}/context/restore`, body),
  contextJob: (jobId: string) => apiGet(at`session-context-jobs/${jobId}`),

  resources: (id: string) => apiGet<SessionResourcesReply>(at`sessions/${id}/resources`),
  activity: (ids: string[]) => apiSend('sessions/activity', { session_ids: ids }).then(readActivities),
  read: (id: string, seq: number) =>
    apiSend<{ activity: SessionActivity }>(at`sessions/${id}/read`, { completion_seq: seq }),
}
