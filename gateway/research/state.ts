import type { ResearchAssetKind } from '../../src/services/api/records/research'
import type { Fields } from '../core/body'
import { Refusal } from '../core/routes'
import type { Market } from '../prices/instruments'
import type { Subscription } from '../realtime'
import { KindWords, type ResearchKind } from './kinds'

export interface Binding {
  factor_id: string
  factor_version_id: string
}

/** What a run or a version freezes of a document, and what restoring it puts back. */
export interface Content {
  code: string
  parameters: Fields
  binding: Binding | null
}

export interface Asset extends Content {
  id: string
  userId: number
  kind: ResearchAssetKind
  title: string
  description: string
  market: Market
  codeType: 'python' | 'formula'
  isMachineLearning?: boolean
  /** `parameters` are the ones last saved; these are the last that were valid. */
  validParameters: Fields
  sourceRevision: number
  configRevision: number
  currentVersionId?: string
  /** The agent's draft that it was saved from. */
  draftId?: string
  /** No two assets have the same, so it also serves as the cursor of the library. */
  updatedAt: number
  deletedAt?: number
}

export interface Frozen extends Content {
  asset: Asset
  sourceRevision: number
}

/** A run, a tuning or a version. */
export interface Entry {
  id: string
  userId: number
  kind: ResearchKind
  /** As its stream has told it. Read the results through `valueOf`. */
  value: Fields
  /** The results of a record that was stored as finished, computed when they are first read. */
  pendingResults?: () => Fields
  /** Absent in a record that a test stored by hand. */
  frozen?: Frozen
  /** How far a backtest has got. */
  daysDone?: number
  shareToken?: string

  /** The number of changes; cursors are made from it. */
  version: number
  isTerminal: boolean
  history: { from: string; event: string; data: Fields }[]
  subscribers: Set<Subscription['send']>
}

export function valueOf(entry: Entry): Fields {
  Object.assign(entry.value, entry.pendingResults?.())
  entry.pendingResults = undefined
  return entry.value
}

const NotFoundCodes: Partial<Record<ResearchKind, string>> = {
  factor_analysis: 'factor_run_not_found',
  strategy_backtest: 'strategy_run_not_found',
  factor_version: 'version_not_found',
  strategy_version: 'version_not_found',
}

export class ResearchState {
  readonly assets = new Map<string, Asset>()
  readonly entries = new Map<string, Entry>()
  private idCount = 0
  private lastChange = 0

  /** 24 hexadecimal digits, the only form that links in the chat accept. */
  nextId(): string {
    this.idCount += 1
    return `c0${this.idCount.toString(16).padStart(22, '0')}`
  }

  changeTime(): number {
    this.lastChange = Math.max(Date.now(), this.lastChange + 1)
    return this.lastChange
  }

  add(userId: number, kind: ResearchKind, fields: Fields, frozen?: Frozen): Entry {
    const id = typeof fields.id === 'string' ? fields.id : this.nextId()
    const value = { ...structuredClone(fields), id }
    const isTerminal = fields.terminal === true || fields.status === 'succeeded'
    const entry: Entry = {
      id,
      userId,
      kind,
      value,
      frozen,
      version: 1,
      isTerminal,
      history: [],
      subscribers: new Set(),
    }
    this.entries.set(id, entry)
    return entry
  }

  asset(id: string): Asset {
    const asset = this.assets.get(id)
    if (!asset) throw new Error(`No factor or strategy ${id}`)
    return asset
  }

  entry(id: string): Entry {
    const entry = this.entries.get(id)
    if (!entry) throw new Error(`No research record ${id}`)
    return entry
  }

  /** A deleted asset can still be read, for the runs and versions that lead to it. */
  ownAsset(userId: number, kind: ResearchAssetKind, id: string): Asset {
    const asset = this.assets.get(id)
    if (asset?.userId === userId && asset.kind === kind) return asset
    throw new Refusal(404, `${kind}_not_found`, `${KindWords[kind].noun}不存在或无权访问`)
  }

  writableAsset(userId: number, kind: ResearchAssetKind, id: string): Asset {
    const asset = this.ownAsset(userId, kind, id)
    if (asset.deletedAt) throw new Refusal(404, `${kind}_not_found`, `${KindWords[kind].noun}已删除`)
    if (asset.isMachineLearning) throw new Refusal(403, 'factor_read_only', '历史机器学习因子仅支持查看')
    return asset
  }

  ownEntry(userId: number, kind: ResearchKind, id: string): Entry {
    const entry = this.entries.get(id)
    if (entry?.userId === userId && entry.kind === kind) return entry
    throw new Refusal(404, NotFoundCodes[kind] ?? 'not_found', '研究记录不存在')
  }

  /** The latest changed first, without the deleted. */
  assetsOf(userId: number, kind?: ResearchAssetKind): Asset[] {
    return [...this.assets.values()]
      .filter(asset => asset.userId === userId && !asset.deletedAt && (!kind || asset.kind === kind))
      .sort((a, b) => b.updatedAt - a.updatedAt)
  }

  /** The newest first, without the runs of tuning candidates. */
  historyOf(asset: Asset, which: 'run' | 'tuning' | 'version'): Entry[] {
    const words = KindWords[asset.kind]
    const createdAt = (entry: Entry) => String(entry.value.created_at ?? '')
    return [...this.entries.values()]
      .filter(({ kind, value }) => kind === words[which] && value[words.ownerField] === asset.id && !value.tuning_id)
      .reverse()
      .sort((a, b) => createdAt(b).localeCompare(createdAt(a)))
  }
}
