/** Sessions, their messages and questions, and the scripted agent that answers. */
import type { Routes } from '../core/routes'
import type { Realtime } from '../realtime'
import type { ResearchControls } from '../research'
import type { WorkspaceControls } from '../workspace'
import { Agent } from './agent'
import type { Area } from './area'
import { serveBranches } from './routes/branchRoutes'
import { serveChannels } from './channels'
import { changeContext, serveContext } from './routes/contextRoutes'
import type { ConversationControls } from './controls'
import { serveCosts } from './costs'
import { Ledger } from './ledger'
import { serveList } from './routes/listRoutes'
import { serveMessages } from './routes/messageRoutes'
import { serveQuestions } from './routes/questionRoutes'
import { SampleSessions } from './sampleSessions'
import { FIRST_USER_ID, seedSession } from './seed'
import { serveSession } from './routes/sessionRoutes'
import { ConversationState } from './state'
import { plainSubmission } from './submission'
import { pushSnapshot, sessionRecord, snapshotOf, turnRecord } from './views'

export type { ConversationControls, Effect, SessionSeed } from './controls'

/**
 * What the caller supplies. `agentPaceMs` is handed straight to the agent as its starting pace,
 * and `sampleData` decides whether the sample sessions are seeded at creation.
 */
interface ConversationSetup {
  routes: Routes
  realtime: Realtime
  research: ResearchControls
  workspace: WorkspaceControls
  agentPaceMs: number
  sampleData: boolean
}

/**
 * Builds one state and shares it: the agent, the routes, the channels and the returned controls
 * work on the same `ConversationState`, so a change made through one is seen by the others. The
 * ledger is given `routes` because its `addOnce` is how the route modules register requests that
 * must not take effect twice.
 */
export function createConversation(setup: ConversationSetup): ConversationControls {
  const { routes, realtime, research, workspace, agentPaceMs, sampleData } = setup
  const state = new ConversationState()
  const agent = new Agent(state, research, workspace, agentPaceMs)
  const area: Area = { routes, state, agent, research, ledger: new Ledger(routes) }

  serveList(area)
  serveSession(area)
  serveCosts(area)
  serveContext(area)
  serveMessages(area)
  serveQuestions(area)
  serveBranches(area)
  serveChannels(realtime, state)
  // Seeding needs the finished area, since `seedSession` is given the same state and agent that
  // the routes use.
  if (sampleData) SampleSessions.forEach(seed => seedSession(area, seed))

  return createControls(area)
}

/**
 * Turns a failed lookup into an error that names the id, so that a mistyped id in a control call
 * fails there and not later on an undefined value.
 */
function known<Value>(values: Map<string, Value>, id: string): Value {
  const value = values.get(id)
  if (!value) throw new Error(`The gateway knows no ${id}`)
  return value
}

/**
 * The controls act directly on the state and the agent, without going through the routes. Lookups
 * by session or run id go through `known`, so an unknown id throws.
 */
function createControls(area: Area): ConversationControls {
  const { state, agent, ledger, research } = area
  // Looks up by id alone. No user is involved, so the controls reach the sessions of any user.
  const sessionOf = (id: string) => known(state.sessions, id)

  return {
    setPace: paceMs => agent.pacer.setPace(paceMs),
    pause: () => agent.pacer.setPaused(true),
    resume: () => agent.pacer.setPaused(false),
    // The second argument of the callback is the number of events played, so `step(3)` stops once
    // three have been played and `step()` after one.
    step(count = 1) {
      agent.playUntil((_event, eventsPlayed) => eventsPlayed >= count)
    },
    // A falsy result from `playUntil` means that the wanted event was not reached. Throwing here
    // keeps a caller from going on as if it had been.
    stepUntil(type) {
      if (!agent.playUntil(event => event.type === type)) throw new Error(`No live run came to a "${type}" event`)
    },
    holdBeforeEnd: () => agent.holdBeforeEnd(),
    whenIdle: () => agent.pacer.whenIdle(),
    // `push` returns the new length of the array; `void` drops it so that the control returns
    // nothing.
    onRunStart: listener => void agent.startListeners.push(listener),
    onRunEnd: listener => void agent.endListeners.push(listener),

    // Scripts are appended, so several calls line them up in call order.
    scriptNextRun(script) {
      agent.nextScripts.push(script)
    },
    emit: (sessionId, event) => agent.emit(sessionOf(sessionId), event),

    seedSession: seed => seedSession(area, seed),
    // Gives the id of the run that starts, or undefined when the message went into the queue
    // instead.
    sendFromElsewhere: (sessionId, text) => agent.startOrQueue(sessionOf(sessionId), plainSubmission(text))?.id,
    pushSnapshot: (sessionId, fields) => pushSnapshot(sessionOf(sessionId), fields),
    setContextState: (sessionId, contextState) => changeContext(sessionOf(sessionId), contextState),
    // The messages form a first-in, first-out list from which each finishing context job takes
    // one. After two calls the next two jobs to finish fail, and the third completes.
    failNextContextJob: (sessionId, message) => void sessionOf(sessionId).contextJobFailures.push(message),
    // Changes the first message of the last turn, so the session must have at least one turn. No
    // snapshot is pushed. The next context job that succeeds marks the message verified again, and
    // it becomes editable only if the reason is empty.
    unverifyLastMessage(sessionId, edit_unavailable_reason) {
      const [message] = sessionOf(sessionId).turns.slice(-1)[0].messages
      Object.assign(message, { can_edit: false, edit_capability_state: 'unverified', edit_unavailable_reason })
    },

    sessions: (userId = FIRST_USER_ID) => state.sessionsOf(userId).map(sessionRecord),
    // The deep copy keeps later changes to the session out of a snapshot that the caller still
    // holds, so two snapshots can be compared.
    snapshot: sessionId => structuredClone(snapshotOf(sessionOf(sessionId))),
    turns(sessionId) {
      const session = sessionOf(sessionId)
      return structuredClone(session.turns.map(turn => turnRecord(session, turn)))
    },
    // Covers the turns on the current path, in order. Turns cut off by a resend or a retry no
    // longer appear.
    messages(sessionId) {
      const messages = sessionOf(sessionId).turns.flatMap(turn => turn.messages)
      return messages.filter(message => message.role === 'user').map(message => message.content)
    },
    // Stage events are left out, so the result is shorter than the run's own log when the script
    // contains stages.
    runEvents: runId => known(state.runs, runId).log.filter(event => event.type !== 'stage'),
    // Without a request id the whole list comes back. The array is new, but the effects in it are
    // the ledger's own objects.
    effects: requestId => ledger.effects.filter(effect => requestId === undefined || effect.requestId === requestId),

    research,
    close: () => agent.pacer.close(),
  }
}
