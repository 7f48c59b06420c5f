import type { ComponentPublicInstance } from 'vue'
import { attempt } from '@/utils/attempt'

/**
 * Tells when a mounted element should be measured again: when it is shown or hidden and, on the web, whenever its
 * size changes. Answers the function that ends this. Never throws.
 */
export function watchElementBox(
  id: string,
  owner: ComponentPublicInstance | null | undefined,
  onChange: () => void,
): () => void {
  const observer = attempt(() => uni.createIntersectionObserver(owner, { thresholds: [0, 1] }))
  attempt(() => observer?.relativeToViewport().observe(`#${id}`, () => onChange()))
  return () => attempt(() => observer?.disconnect())
}
