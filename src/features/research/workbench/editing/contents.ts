/** What the user edits of an asset, and how two states of it are compared and merged. */
import type { ResearchAsset } from '@/services/api/records/research'
import type { ResearchSettings } from '@/stores/next/workbench/types'
import { isSameData } from '@/utils/sameData'

export type Settings = Omit<ResearchSettings, 'bindingFactorId'>

export interface Contents extends ResearchSettings {
  source: string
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

export function changedSettings({ source: _, ...settings }: Contents, base: Contents): Partial<ResearchSettings> {
  const fields = Object.entries(settings) as [keyof ResearchSettings, unknown][]
  return Object.fromEntries(fields.filter(([field, value]) => JSON.stringify(value) !== JSON.stringify(base[field])))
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
