/** What the main screen and the factor and strategy documents know of each other. */
import type { ResearchAssetKind } from '@/services/api/records/research'

/** Tells the symbol drawer of one backtest from that of another. */
export interface HostedSymbolSource {
  /** The strategy that the backtest belongs to. */
  ownerId: string
  workspaceUserId: string
  /** The section on which the drawer was asked for. */
  page: string
  runId: string
  sourceKey: string
}

export interface HostedSymbolRequest extends HostedSymbolSource {
  symbol: string
  name?: string
  market?: string
}

export interface NextResearchProps {
  kind: ResearchAssetKind
  /** The asset of a link, and the run, version or tuning of it to show first. */
  initialId?: string
  initialRunId?: string
  initialVersionId?: string
  initialTuningId?: string
  /** Shown, and allowed to load and poll. */
  active?: boolean
  /** The asset to show; a change opens it. */
  activeId?: string
  availableWidth?: number
  /** Inside the chat's workbench. */
  embedded?: boolean
  /** The host shows the symbol drawer. */
  symbolHosted?: boolean
  /** Shows this run, read-only. */
  frozenRunId?: string
}

export interface NextResearchEvents {
  /** The document has added a reference to the composer, or queued a message that carries one. */
  (event: 'reference'): void
  (event: 'open-symbol', request: HostedSymbolRequest): void
  (event: 'close-symbol', source: HostedSymbolSource): void
}

export interface NextResearchHandle {
  /** Settles once the asset is open on its code and parameters. */
  openParameters(assetId: string): Promise<void>
  /** Returns to the list. False when the user would rather keep an unsaved new asset. */
  showLibrary(): Promise<boolean>
  /** The host has closed its symbol drawer. */
  closeHostedSymbol(request: HostedSymbolRequest): void
}
