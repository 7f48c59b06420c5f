/*
 * Names exported files as base, run id and extension. In the id, control characters and those that
 * file systems refuse become dashes: "a/b:c" gives "a-b-c".
 */
import type { ResearchAssetKind } from '@/services/api/records/research'
import { ResearchKinds } from '../kinds'

const isForbidden = (character: string) => character < ' ' || '\x7f"<>:/\\|?*'.includes(character)

export function runFileName(base: string, runId: string, extension: string): string {
  // Only the id is cleaned; base and extension must already be fit for a file name.
  const cleanId = Array.from(runId, character => (isForbidden(character) ? '-' : character)).join('')
  return `${base}-${cleanId}.${extension}`
}

export function reportFileName(kind: ResearchAssetKind, runId: string, extension: 'pdf' | 'png'): string {
  return runFileName(`MIRT-${ResearchKinds[kind].runTitle}`, runId, extension)
}
