import type { PageId } from '@/stores/next/types'
import type { WorkspaceTab } from '@/stores/next/workbench/types'
import { findSection } from './sections'

/** What the address of the main page asks the screen to show. */
export interface WorkspaceLink {
  initialSection?: string
  sessionId?: string
  factorId?: string
  strategyId?: string
  runId?: string
  versionId?: string
  tuningId?: string
  /** The user has been here before, so the stored tabs know better than the address what was on screen. */
  isReloaded?: boolean
}

export function linkedTabs(
  { factorId, strategyId, runId, versionId, tuningId, isReloaded }: WorkspaceLink,
  stored: readonly WorkspaceTab[],
): WorkspaceTab[] {
  const assets = [
    { kind: 'factor', title: '因子详情', resourceId: factorId },
    { kind: 'strategy', title: '策略详情', resourceId: strategyId },
  ] as const
  // All three, because a stored tab may still ask for a version or a tuning, which would go before a run.
  const request = {
    requestedRunId: runId,
    requestedVersionId: runId ? undefined : versionId,
    requestedTuningId: runId ? undefined : tuningId,
  }
  const isKnown = (id: string) => isReloaded && stored.some(tab => tab.id === id)
  return assets
    .filter(asset => asset.resourceId)
    .map(asset => ({ ...asset, id: `${asset.kind}:${asset.resourceId}` }))
    .map(tab => (isKnown(tab.id) ? tab : { ...tab, ...request }))
}

/** A linked asset goes before the named section, and a strategy before a factor. */
export function linkedSection(link: WorkspaceLink): PageId | undefined {
  if (link.strategyId) return 'strategies'
  if (link.factorId) return 'factors'
  return findSection(link.initialSection)
}
