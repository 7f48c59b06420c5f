import type { SessionResourcesReply } from '@/services/api/records/sessions'
import { filledText, hasOwn, recordsIn, type UnknownRecord } from '@/utils/values'
import { captureScope, type Scope } from '../scope'
import { announcementsOf, draftIdsOf, isDraftKind, ownerlessRunOf, readOutput, type Output } from './outputs'
import { isJsonFile, requestFields, tabIdOf, tabOfOutput } from './outputTab'
import { fetchOwnership, type Ownership, type ResearchDetailApi } from './owners'
import { ownerFieldOf } from './researchKinds'
import { createOutputShowing, type OutputShowingDependencies } from './showOutputs'
import { suppressionKey } from './tabRules'
import type { WorkbenchTabs } from './tabs'
import { createRequestedResults, type CapturePosition } from './requestedResults'
import type { WorkspaceTab } from './types'

interface ResourceCaptureDependencies extends OutputShowingDependencies {
  api: ResearchDetailApi & { sessions: { resources(sessionId: string): Promise<SessionResourcesReply> } }
  tabs: OutputShowingDependencies['tabs'] & Pick<WorkbenchTabs, 'promoteDraftTab' | 'restoreWorkbench'>
}

/** An event of a run channel. Any of them may announce outputs. */
interface OutputEvent {
  channel: string
  data: object
}

/** The user should see outputs in these phases, so their session opens with the workbench. */
const UNFINISHED_PHASES: readonly unknown[] = ['generating', 'proposed']

function runIdOfEvent(event: OutputEvent): string {
  return event.channel.replace(/^run:/, '')
}

/** Turns what runs produce (files, factors, strategies and their analyses) into workbench tabs. */
export function useResourceCapture(dependencies: ResourceCaptureDependencies) {
  const { state, getters, api, tabs } = dependencies
  const { openOutputTab, revealPendingResource } = createOutputShowing(dependencies)
  const requestedResults = createRequestedResults()
  const lookups = new Map<string, Promise<Ownership>>()
  let lastOrder = 0
  let load: { scope: Scope; done: Promise<void> } | null = null

  function findTab(id: string) {
    return state.tabs.find(tab => tab.id === id)
  }

  function tabKeyOf(tabId: string): string {
    return `${state.sessionGeneration}:${tabId}`
  }

  /** For the tab of a link. The session's earlier outputs may still be on their way, and must not turn it elsewhere. */
  function openLinkedTab(tab: WorkspaceTab): void {
    tabs.openTab(tab.resourceId ? { ...tab, chosenInSessionId: state.session?.id } : tab)
  }

  /** `order` is given only by a capture that is repeated after a look-up, and keeps its original place in time. */
  function captureResources(event: OutputEvent, reveal = true, order?: number): void {
    const data = event.data as UnknownRecord
    // Nearly every event is a piece of streamed text.
    if (!data.task && !data.resources && !data.resource) return

    const runId = runIdOfEvent(event)
    const seq = typeof data.seq === 'number' ? data.seq : undefined
    for (const { resource, mayReveal } of announcementsOf(data, runId, state.session?.id)) {
      if (resource.source_session_id && resource.source_session_id !== state.session?.id) continue

      const position = { runId, seq, order: order ?? ++lastOrder }
      const output = readOutput(resource)
      if (output) captureOutput(output, position, reveal && mayReveal)
      else void resolveResearchResource(resource, event, reveal && mayReveal, position.order)
    }
  }

  function captureOutput(output: Output, position: CapturePosition, reveal: boolean): void {
    const { runId } = position
    const tabId = tabIdOf(output)
    const draftTabIds = output.draftIds.map(draftId => `${output.tabKind}:${draftId}`)

    if (output.isDraft && hasOwn(state.draftMappings, tabId)) return
    if (!output.isDraft) recordSavedDrafts(output.tabKind, output.draftIds, output.id)
    if (isJsonFile(output) && !findTab(tabId)) return
    if ([tabId, ...draftTabIds].some(id => state.suppressedTabs.includes(suppressionKey(runId, id)))) return

    for (const draftTabId of draftTabIds) tabs.promoteDraftTab(draftTabId, { id: tabId, resourceId: output.id })

    const tab = tabOfOutput(output, { runId, sessionId: state.session?.id, existing: findTab(tabId) })
    if (output.target) {
      const isChosen = state.session !== null && findTab(tabId)?.chosenInSessionId === state.session.id
      const verdict = requestedResults.claim(tabKeyOf(tabId), output.target, position, isChosen)
      if (verdict === 'stale') return
      if (verdict === 'new') Object.assign(tab, requestFields(output.target))
    }
    openOutputTab(tab, runId, reveal && !isJsonFile(output))
  }

  function recordSavedDrafts(kind: string, draftIds: string[], savedId: string): void {
    for (const draftId of draftIds) state.draftMappings[`${kind}:${draftId}`] = savedId
  }

  /** Finds the factor or strategy of a run or tuning that names none, and captures it again. */
  async function resolveResearchResource(resource: UnknownRecord, event: OutputEvent, reveal: boolean, order: number) {
    const run = ownerlessRunOf(resource)
    if (!run) return
    const scope = captureScope(state)
    const key = [scope.generation, scope.sessionGeneration, run.kind, run.id].join(':')
    const lookup = lookups.get(key) ?? fetchOwnership(api, run.kind, run.id)
    lookups.set(key, lookup)

    // Without an answer there is no tab; the run's link in the conversation still opens it.
    const ownership = await lookup.catch(() => null)
    if (lookups.get(key) === lookup) lookups.delete(key)
    if (!scope.sameSession() || ownership?.id !== run.id || !ownership.ownerId) return

    const { seq } = event.data as UnknownRecord
    const owned = { ...resource, [ownerFieldOf(run.kind)]: ownership.ownerId }
    captureResources({ channel: event.channel, data: { seq, resource: owned } }, reveal, order)
  }

  function resourceLoadInFlight(): Promise<void> | null {
    return load?.scope.samePath() ? load.done : null
  }

  /** Gives the open session the tabs of what its earlier runs produced. Never fails. */
  function loadSessionResources(sessionId: string): Promise<void> {
    if (state.session?.id !== sessionId) return Promise.resolve()
    const inFlight = resourceLoadInFlight()
    if (inFlight) return inFlight

    const scope = captureScope(state)
    const isLatest = () => load?.scope === scope
    const done = api.sessions
      .resources(sessionId)
      .then(reply => {
        const isOfAnotherPath = reply.path_revision && scope.pathRevision && reply.path_revision !== scope.pathRevision
        if (isLatest() && scope.samePath() && !isOfAnotherPath) captureListed(sessionId, reply)
      })
      .catch(() => undefined)
      .finally(() => {
        if (isLatest()) load = null
      })
    load = { scope, done }
    return done
  }

  function captureListed(sessionId: string, reply: SessionResourcesReply): void {
    const resources = recordsIn(reply.resources)

    // First of all, so that a draft listed before the resource it became opens no tab.
    for (const resource of resources) {
      const [kind, id] = [filledText(resource.kind), filledText(resource.id)]
      if (kind && id && !isDraftKind(kind)) recordSavedDrafts(kind, draftIdsOf(resource), id)
    }
    for (const resource of resources) {
      const runId = filledText(resource.source_run_id) ?? getters.currentRunId.value ?? ''
      captureResources({ channel: `run:${runId}`, data: { resource } }, false)
    }
    for (const task of recordsIn(reply.tasks)) {
      const runId = filledText(task.source_run_id) ?? filledText(task.run_id) ?? ''
      captureResources({ channel: `run:${runId}`, data: { task } }, false)
    }

    const hasUnfinishedOutput = resources.some(({ phase }) => UNFINISHED_PHASES.includes(phase))
    tabs.restoreWorkbench(sessionId, hasUnfinishedOutput)
  }

  function dispose(): void {
    requestedResults.clear()
    lookups.clear()
    lastOrder = 0
    load = null
  }

  return {
    openLinkedTab,
    captureResources,
    revealPendingResource,
    resolveResearchResource,
    loadSessionResources,
    resourceLoadInFlight,
    dispose,
  }
}
