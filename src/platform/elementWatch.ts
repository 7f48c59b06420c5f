import type { ComponentPublicInstance } from 'vue'
import { attempt } from '@/utils/attempt'
import { isH5Platform } from './probes'

interface Observer {
  disconnect(): void
}

function observeSize(id: string, onChange: () => void): Observer | undefined {
  const element = document.getElementById(id)
  if (!element) return undefined
  const observer = new ResizeObserver(() => onChange())
  observer.observe(element)
  return observer
}

function observeAppearance(id: string, owner: unknown, onChange: () => void): Observer {
  const observer = uni.createIntersectionObserver(owner, { thresholds: [0, 1] })
  observer.relativeToViewport().observe(`#${id}`, () => onChange())
  return observer
}

/**
 * Tells when a mounted element should be measured again: when it is shown or hidden and, on the web, whenever its
 * size changes. Answers the function that ends this. Never throws.
 */
export function watchElementBox(
  id: string,
  owner: ComponentPublicInstance | null | undefined,
  onChange: () => void,
): () => void {
  const observer = attempt(() => (isH5Platform() ? observeSize(id, onChange) : observeAppearance(id, owner, onChange)))
  return () => attempt(() => observer?.disconnect())
}
