/** What the user edits of an asset, and how two states of it are compared and merged. */
import type { ResearchAsset } from '@/services/api/records/research'
import { isSameData } from '@/stores/next/sameData'
import type { UnknownRecord } from '@/utils/values'

export interface Settings {
  title: string
  description: string
  /** Replaced, never edited in place. */
  parameters: UnknownRecord
  bindingVersionId: string
}

export interface Contents extends Settings {
  source: string
  /** Only narrows the choice of versions; what is saved is the version. */
  bindingFactorId: string
}

export function contentsOf(asset: ResearchAsset | null): Contents {
  return {
    source: asset?.code ?? '',
    title: asset?.title ?? '',
    description: asset?.description ?? '',
    parameters: asset?.parameters_draft ?? asset?.parameters ?? {},
    bindingVersionId: asset?.factor_binding?.factor_version_id ?? '',
    bindingFactorId: asset?.factor_binding?.factor_id ?? '',
  }
}

/** The order of the parameters' keys counts. */
export function settingsSignature({ title, description, parameters, bindingVersionId }: Settings): string {
  return JSON.stringify([title, description, parameters, bindingVersionId])
}

/** Whether the gateway would hold the same after saving either. */
export function isSameSettings(a: Settings, b: Settings): boolean {
  const asStored = (own: Settings) => [own.title.trim(), own.description, own.parameters, own.bindingVersionId]
  return isSameData(asStored(a), asStored(b))
}

/** Moves edits onto a newer base: each field that the user left alone takes the newer value. */
export function rebased(local: Contents, oldBase: Contents, newBase: Contents): Contents {
  function pick<Field extends keyof Contents>(field: Field): Contents[Field] {
    const isLike = (other: Contents) => JSON.stringify(local[field]) === JSON.stringify(other[field])
    return isLike(oldBase) && !isLike(newBase) ? newBase[field] : local[field]
  }

  const bindingVersionId = pick('bindingVersionId')
  return {
    source: pick('source'),
    title: pick('title'),
    description: pick('description'),
    parameters: pick('parameters'),
    bindingVersionId,
    bindingFactorId: (bindingVersionId === local.bindingVersionId ? local : newBase).bindingFactorId,
  }
}
