/** Checks a run's outputs: what an event or a resource list announces becomes typed here, or is dropped. */

import type { ResearchAssetKind } from '@/services/api/records/research'
import type { ResearchKind } from '@/services/realtime/research/researchMerge'
import { filledText, isRecord, listOrEmpty, recordsIn, textOf, type UnknownRecord } from '@/utils/values'
import { isRelativePath } from './paths'
import { isResearchRunKind, isTuningKind, ownerFieldOf, ownerKindOf } from './researchKinds'
import type { CodeType } from './types'

const PATH_LENGTH_LIMIT = 2048
const DOCUMENT_KINDS = ['factor', 'strategy', 'factor_draft', 'strategy_draft']

interface Announcement {
  resource: UnknownRecord
  /** False for what a task merely lists. */
  mayReveal: boolean
}

/** The run or tuning a research tab should bring up. */
export interface ResearchTarget {
  type: 'run' | 'tuning'
  id: string
}

/** An output that can be shown in a tab. */
export interface Output {
  tabKind: 'file' | ResearchAssetKind
  id: string
  isDraft: boolean
  /** For a saved factor or strategy: the drafts that became it. */
  draftIds: string[]
  draftId?: string
  path?: string
  title?: string
  content?: string
  etag?: string
  sourceRunId?: string
  sourceSessionId?: string
  sourceRevision?: number
  configRevision?: number
  codeType?: CodeType
  readOnly: boolean
  target?: ResearchTarget
}

/** A run or tuning that does not say whose it is: the gateway has to be asked. */
interface OwnerlessRun {
  kind: ResearchKind
  id: string
}

function anyNumber(value: unknown): number | undefined {
  return typeof value === 'number' ? value : undefined
}

export function isDraftKind(kind: unknown): kind is 'factor_draft' | 'strategy_draft' {
  return kind === 'factor_draft' || kind === 'strategy_draft'
}

export function draftIdsOf(resource: UnknownRecord): string[] {
  const saved = listOrEmpty(resource.saved_draft_ids)
  return [resource.draft_id, ...saved].flatMap(id => filledText(id) ?? [])
}

/** Everything an event announces: its task's files, its task's assets, then its own resources. */
export function announcementsOf(data: UnknownRecord, runId: string, sessionId: string | undefined): Announcement[] {
  const own = recordsIn(Array.isArray(data.resources) ? data.resources : [data.resource])
  const task = sessionId && runId && isUsableTask(data.task, sessionId) ? data.task : {}
  const source = { source_session_id: sessionId, source_run_id: runId }

  const files = recordsIn(task.files).filter(isTaskFile).map(fileResource)
  const assets = recordsIn(task.assets).filter(isTaskAsset).map(savedFormOf)
  const announcements: Announcement[] = [
    ...files.map(file => ({ resource: { ...file, ...source }, mayReveal: true })),
    ...assets.map(asset => ({ resource: { ...asset, ...source }, mayReveal: false })),
    ...own.map(resource => ({ resource, mayReveal: true })),
  ]

  // An event has one text. Given to several outputs, it would become the content of files it is not from.
  const hasOneSubject = own.length === 1 || announcements.length === 1
  if (hasOneSubject) {
    const subject = announcements[announcements.length - 1]
    subject.resource = {
      ...subject.resource,
      content: textOf(data.content) ?? subject.resource.content,
      etag: filledText(data.etag) ?? subject.resource.etag,
    }
  }
  return announcements
}

function isUsableTask(task: unknown, sessionId: string): task is UnknownRecord {
  if (!isRecord(task) || task.task_protocol_version !== 2 || task.artifact_reuse_version !== 1) return false
  return !task.session_id || task.session_id === sessionId
}

/** The colon is refused because it could make the file's tab that of a tool's preview, "file:tool:<id>". */
function isOutputPath(path: string): boolean {
  return !path.includes(':') && isRelativePath(path)
}

/** A task may only announce files inside its own directory, "artifacts/<date>/<name>". */
function isTaskFile({ task_dir: directory, path }: UnknownRecord): boolean {
  if (typeof directory !== 'string' || typeof path !== 'string') return false
  if (path.length > PATH_LENGTH_LIMIT || !isOutputPath(path) || !path.startsWith(`${directory}/`)) return false
  const date = /^artifacts\/(\d{4})-(\d{2})-(\d{2})\/[^./][^/]*$/.exec(directory)
  return date !== null && isCalendarDate(Number(date[1]), Number(date[2]), Number(date[3]))
}

function isCalendarDate(year: number, month: number, day: number): boolean {
  const date = new Date(0)
  date.setUTCFullYear(year, month - 1, day)
  return year >= 1 && date.getUTCMonth() === month - 1 && date.getUTCDate() === day
}

function fileResource({ path, title, factor_id }: UnknownRecord): UnknownRecord {
  return { kind: 'file', id: path, path, title, factor_id }
}

function isTaskAsset({ kind, id }: UnknownRecord): boolean {
  return typeof kind === 'string' && (DOCUMENT_KINDS.includes(kind) || isResearchRunKind(kind)) && !!filledText(id)
}

/** A draft that has an owner and a revision was saved meanwhile: the saved resource stands in its place. */
function savedFormOf(asset: UnknownRecord): UnknownRecord {
  if (!isDraftKind(asset.kind)) return asset
  const savedId = filledText(asset[ownerFieldOf(asset.kind)])
  const revision = anyNumber(asset.source_revision) ?? 0
  if (!savedId || !Number.isInteger(revision) || revision < 1) return asset
  return { ...asset, kind: ownerKindOf(asset.kind), id: savedId, draft_id: filledText(asset.draft_id) ?? asset.id }
}

export function ownerlessRunOf(resource: UnknownRecord): OwnerlessRun | null {
  const kind = textOf(resource.kind) ?? ''
  const id = filledText(resource.id)
  return id && isResearchRunKind(kind) && !filledText(resource[ownerFieldOf(kind)]) ? { kind, id } : null
}

/** Runs, tunings and a factor's file are shown in the tab of their factor or strategy. */
function asDocument(resource: UnknownRecord): UnknownRecord {
  const kind = textOf(resource.kind) ?? ''
  if (isResearchRunKind(kind)) {
    const view = isTuningKind(kind)
      ? { tuning_id: resource.id, view_tab: 'tuning' }
      : { run_id: resource.id, view_tab: 'analyses' }
    return { ...resource, ...view, kind: ownerKindOf(kind), id: resource[ownerFieldOf(kind)] }
  }
  if (kind === 'file' && filledText(resource.factor_id)) return { ...resource, kind: 'factor', id: resource.factor_id }
  return resource
}

function targetOf(resource: UnknownRecord): ResearchTarget | undefined {
  const runId = filledText(resource.run_id)
  const tuningId = filledText(resource.tuning_id)
  if (tuningId && (resource.view_tab === 'tuning' || !runId)) return { type: 'tuning', id: tuningId }
  return runId ? { type: 'run', id: runId } : undefined
}

export function readOutput(announced: UnknownRecord): Output | null {
  if (!filledText(announced.id)) return null
  const resource = asDocument(announced)
  const kind = textOf(resource.kind) ?? ''
  const id = filledText(resource.id)
  const isFile = kind === 'file'
  if (!id || (!isFile && !DOCUMENT_KINDS.includes(kind))) return null

  const path = filledText(resource.path)
  if (isFile && !isOutputPath(path ?? id)) return null

  const isDraft = isDraftKind(kind)
  return {
    tabKind: isFile ? 'file' : ownerKindOf(kind),
    id,
    isDraft,
    draftIds: draftIdsOf(resource),
    draftId: filledText(resource.draft_id) ?? (isDraft ? id : undefined),
    path: isFile ? (path ?? id) : path,
    title: filledText(resource.title),
    content: textOf(resource.content),
    etag: filledText(resource.etag),
    sourceRunId: filledText(resource.source_run_id),
    sourceSessionId: filledText(resource.source_session_id),
    sourceRevision: anyNumber(resource.source_revision),
    configRevision: anyNumber(resource.config_revision),
    codeType: resource.code_type === 'python' || resource.code_type === 'formula' ? resource.code_type : undefined,
    readOnly: resource.read_only === true,
    target: isFile ? undefined : targetOf(resource),
  }
}
