import type { ComponentPublicInstance } from 'vue'
import { measureElement } from '@/platform/screen/window'

/** A box in window pixels. */
export interface MetricAnchor {
  left: number
  top: number
  width: number
  height: number
}

/** The request to explain one metric. */
export interface MetricInfo {
  /** The metric's id in the glossary. */
  key: string
  label: string
  /** As it is shown. */
  value: string
  rawValue: number | null
  /** Set when the sample is too short. */
  gapHint?: string | null
  /** Why this account never has the metric. */
  unavailable?: string | null
  details?: { label: string; value: string; color: string }[]
  /** The label that was pressed. Without it the explanation stands in the middle of the window. */
  anchor?: MetricAnchor
}

const USUAL_LABEL_HEIGHT = 20

/** `owner` is the component whose template holds the element. */
export async function measureAnchor(
  owner: ComponentPublicInstance | null | undefined,
  id: string,
): Promise<MetricAnchor | undefined> {
  const rect = await measureElement(id, owner)
  if (!rect?.width) return undefined
  return { left: rect.left ?? 0, top: rect.top ?? 0, width: rect.width, height: rect.height ?? USUAL_LABEL_HEIGHT }
}
