/**
 * Source and settings are saved apart, each against its own revision. A record never takes a revision without the
 * contents that belong to it: the next save would then overwrite another editor's work without a conflict.
 */
import type { ResearchAsset, SavedSource } from '@/services/api/records/research'
import { withoutUndefined } from '@/utils/values'
import { contentsOf, isSameSettings, type Contents, type Settings } from './contents'

/** What was sent without an answer. The gateway may have stored any of it. */
export interface UnconfirmedSaves {
  sources: string[]
  settings: Settings[]
}

export function hasSameRevisions(a: ResearchAsset, b: ResearchAsset): boolean {
  return a.source_revision === b.source_revision && a.config_revision === b.config_revision
}

export function withSourceOf(asset: ResearchAsset, { code, source_revision, validation }: ResearchAsset) {
  return { ...asset, code, source_revision, validation }
}

export function withSavedSource(base: ResearchAsset, reply: SavedSource, code: string): ResearchAsset {
  const { source_revision, validation, current_version = base.current_version } = reply
  return { ...base, code, source_revision, validation, current_version }
}

/**
 * The first source of an asset may bring parameters with it, so the reply to a save holds settings too. They are not
 * taken over when they are older than ours, as after a repeated request, nor when they are newer but incomplete.
 */
export function withRepliedSettings(base: ResearchAsset, reply: SavedSource): ResearchAsset {
  const { title, description, parameters, parameters_draft, parameter_validation, factor_binding } = reply
  const { config_revision = base.config_revision } = reply
  const isWhole = title !== undefined && (parameters_draft ?? parameters) !== undefined
  if (config_revision < base.config_revision || (config_revision > base.config_revision && !isWhole)) return base
  const settings = { title, description, parameters, parameters_draft, parameter_validation, factor_binding }
  return { ...base, ...withoutUndefined(settings), config_revision } as ResearchAsset
}

/** The base, moved on by those changes in `latest` that are the user's own unanswered saves. */
export function withOwnSaves(base: ResearchAsset, latest: ResearchAsset, sent: UnconfirmedSaves): ResearchAsset {
  const stored = contentsOf(latest)
  const settings = sent.settings.some(own => isSameSettings(own, stored)) ? latest : base
  return withSourceOf(settings, sent.sources.includes(stored.source) ? latest : base)
}

/** A revision has moved on, and to other contents than those in the editor. */
export function isConflict(base: ResearchAsset, latest: ResearchAsset, local: Contents): boolean {
  const stored = contentsOf(latest)
  return (
    (latest.source_revision !== base.source_revision && stored.source !== local.source) ||
    (latest.config_revision !== base.config_revision && !isSameSettings(stored, local))
  )
}
