import { attempt } from '@/utils/attempt'

/** A file of its own, because merely naming the framework's observer puts its 10 KB polyfill into the first script. */
export function watchElementBox(id: string, _owner: unknown, onChange: () => void): () => void {
  const element = document.getElementById(id)
  const observer = attempt(() => new ResizeObserver(() => onChange()))
  if (element) observer?.observe(element)
  return () => observer?.disconnect()
}

export function watchNearViewport(
  id: string,
  _owner: unknown,
  marginPx: number,
  onChange: (isNear: boolean) => void,
): () => void {
  const element = document.getElementById(id)
  const margin = `${marginPx}px 0px`
  // The root margin ends at the edge of a scrolling pane; newer browsers widen that edge by the scroll margin.
  const options = { threshold: [0, 0.01], rootMargin: margin, scrollMargin: margin }
  const observer = attempt(
    () => new IntersectionObserver(reports => onChange(reports[reports.length - 1].intersectionRatio > 0), options),
  )
  if (element && observer) observer.observe(element)
  else onChange(true)
  return () => observer?.disconnect()
}
