import type { ComponentPublicInstance } from 'vue'
import { attempt } from '@/utils/attempt'

/**
 * Tells when a mounted element should be measured again: when it is shown or hidden and, on the web, whenever its
 * size changes. Answers the function that ends this. Never throws. The native app searches from the owner's root, which
 * must be an element by now: with a `v-if` on it that is false, nothing is ever told.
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

/**
 * Tells whether an element lies in the viewport or within `marginPx` above or below it; where the platform cannot
 * tell, it counts as near. Answers the function that ends this. Never throws.
 *
 * The mini-program counts an element as near that its scroll view hides, unless it is given the selector of that view.
 */
export function watchNearViewport(
  id: string,
  owner: ComponentPublicInstance | null | undefined,
  marginPx: number,
  onChange: (isNear: boolean) => void,
  scrollView?: string,
): () => void {
  const observer = attempt(() => {
    // No real ratio equals -1, so the first report always comes.
    const created = uni.createIntersectionObserver(owner, { thresholds: [0, 0.01], initialRatio: -1 })
    if (scrollView) created.relativeTo(scrollView)
    created
      .relativeToViewport({ top: marginPx, bottom: marginPx })
      .observe(`#${id}`, report => onChange(report.intersectionRatio > 0))
    return created
  })
  if (!observer) onChange(true)
  return () => attempt(() => observer?.disconnect())
}
