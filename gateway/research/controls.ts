import type { AssetKind } from '../../src/services/api/records/references'
import type { Fields } from '../core/body'
import type { Area, BillListener } from './area'
import {
  addAsset,
  freeze,
  refusalToRun,
  saveSettings,
  saveSource,
  type AssetSeed,
  type Settings,
} from './assets/assets'
import { assetResource, sourceRecord } from './assets/assetViews'
import type { ResearchKind } from './kinds'
import type { PatchOp } from './patches'
import { runRecord } from './runs/runRecords'
import { addPastRun, retryRun, startRun } from './runs/runs'
import { valueOf } from './state'
import { publishPatch, publishSnapshot, type PublishOptions } from './streams'
import { startTuning } from './tunings/tunings'
import { strategyVersionOf, type StrategyVersion } from './versions'

type AssetResource = ReturnType<typeof assetResource>

interface Listed {
  kind: AssetKind
  id: string
  title: string
  market?: string
  status?: string
}

/** What tests, the agent and other areas can do to research. Ids are unique across kinds and users. */
export interface ResearchControls {
  /** Milliseconds between two steps of a run or a tuning; 0 plays them as fast as possible. */
  setPace(paceMs: number): void
  /** Stops every run and tuning, also those started later, until `resume()`. Calls are still answered. */
  pause(): void
  resume(): void
  /** Plays the next steps of everything under way at once. Meant for use while paused. */
  step(count?: number): void
  /** Plays one run or tuning at once until its record passes the test, or else to its end. */
  playUntil(id: string, isFarEnough?: (value: Fields) => boolean): void
  /** Resolves when nothing goes on by itself: all has been settled, or is paused. */
  whenIdle(): Promise<void>

  /** Returns its id. */
  addAsset(userId: number, seed: AssetSeed): string
  /** The asset with its source, as the app reads it. */
  asset(id: string): ReturnType<typeof sourceRecord>
  /** Saves as another device or the agent would. Returns what the agent announces of it: see `output`. */
  edit(id: string, changes: Settings & { code?: string }): AssetResource
  resourceOf(id: string): AssetResource
  /** The ids of an asset's runs, tunings or versions, the newest first. */
  historyOf(assetId: string, which: 'run' | 'tuning' | 'version'): string[]
  /** Why the asset cannot be run as it stands, if so. */
  obstacleOf(assetId: string): string | undefined

  /** Returns the id of the analysis or backtest, which is queued. */
  startRun(assetId: string): string
  /** Stores a run that began then and has ended, without a bill. Returns its id. */
  addPastRun(assetId: string, at: number): string
  /** Those of a run that has succeeded. */
  metricsOf(runId: string): Record<string, number> | undefined
  /** Begins a new attempt under the same id. */
  retry(runId: string): void
  /** Six candidates, of which the fifth fails. Returns the id of the batch. */
  startTuning(assetId: string): string
  shareTokenOf(runId: string): string | undefined
  /** Hears of each run and tuning when it is settled. */
  onBill(listener: BillListener): void

  /** Stores a record as it is given, which should name its `factor_id` or `strategy_id`, and returns its id. */
  create(userId: number, kind: ResearchKind, value: Fields): string
  /** Lays the fields over the record and sends the whole of it. */
  publishSnapshot(id: string, fields: Fields, options?: PublishOptions): void
  publishPatch(id: string, ops: PatchOp[], options?: PublishOptions): void
  /** A run, a tuning or a version as the app reads it. */
  valueOf(id: string): Fields

  /** What a simulation account runs. Refuses with 404 unless the version is the user's. */
  strategyVersion(userId: number, id: string): StrategyVersion
  titleOf(userId: number, id: string): string | undefined
  /** All that the user's messages can refer to: each asset, the latest changed first, followed by its records. */
  assetsOf(userId: number): Listed[]
  close(): void
}

function listedOf({ state }: Area, userId: number): Listed[] {
  return state.assetsOf(userId).flatMap(asset => {
    const { kind, id, title, market } = asset
    const records = (['run', 'tuning', 'version'] as const)
      .flatMap(which => state.historyOf(asset, which))
      .flatMap(({ kind, id, value }) => {
        const status = value.status as string | undefined
        return kind === 'strategy_version' ? [] : [{ kind, id, title: String(value.title ?? title), market, status }]
      })
    return [{ kind, id, title, market }, ...records]
  })
}

export function createControls(area: Area, billListeners: BillListener[]): ResearchControls {
  const { state, jobs } = area

  function runnable(assetId: string) {
    const refusal = refusalToRun(state.asset(assetId))
    if (refusal) throw refusal
    return freeze(state.asset(assetId))
  }

  return {
    setPace: paceMs => jobs.pacer.setPace(paceMs),
    pause: () => jobs.pacer.setPaused(true),
    resume: () => jobs.pacer.setPaused(false),
    step(count = 1) {
      for (let done = 0; done < count; done += 1) jobs.stepAll()
    },
    playUntil: (id, isFarEnough) => jobs.playUntil(id, () => isFarEnough?.(state.entry(id).value) ?? false),
    whenIdle: () => jobs.pacer.whenIdle(),

    addAsset: (userId, seed) => addAsset(state, userId, seed).id,
    asset: id => structuredClone(sourceRecord(state, state.asset(id))),
    edit(id, { code, ...settings }) {
      const asset = state.asset(id)
      if (code !== undefined) saveSource(state, asset, code)
      if (Object.keys(settings).length) saveSettings(state, asset, settings)
      return assetResource(asset)
    },
    resourceOf: id => assetResource(state.asset(id)),
    historyOf: (assetId, which) => state.historyOf(state.asset(assetId), which).map(entry => entry.id),
    obstacleOf: assetId => refusalToRun(state.asset(assetId))?.message,

    startRun: assetId => startRun(area, runnable(assetId)).id,
    addPastRun: (assetId, at) => addPastRun(state, runnable(assetId), at).id,
    metricsOf(runId) {
      const { status, metrics } = valueOf(state.entry(runId))
      return status === 'succeeded' ? { ...(metrics as Record<string, number>) } : undefined
    },
    retry: runId => retryRun(area, state.entry(runId)),
    startTuning: assetId => startTuning(area, runnable(assetId)).id,
    shareTokenOf: runId => state.entry(runId).shareToken,
    onBill: listener => void billListeners.push(listener),

    create: (userId, kind, value) => state.add(userId, kind, value).id,
    publishSnapshot: (id, fields, options) => publishSnapshot(state.entry(id), fields, options),
    publishPatch: (id, ops, options) => publishPatch(state.entry(id), ops, options),
    valueOf: id => structuredClone(runRecord(state.entry(id))),

    strategyVersion: (userId, id) => strategyVersionOf(state, userId, id),
    titleOf(userId, id) {
      const [asset, entry] = [state.assets.get(id), state.entries.get(id)]
      if (asset?.userId === userId) return asset.title
      return entry?.userId === userId && typeof entry.value.title === 'string' ? entry.value.title : undefined
    },
    assetsOf: userId => listedOf(area, userId),
    close: () => jobs.pacer.close(),
  }
}
