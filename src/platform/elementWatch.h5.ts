import { attempt } from '@/utils/attempt'

/** A file of its own, because merely naming the framework's observer puts its 10 KB polyfill into the first script. */
export function watchElementBox(id: string, _owner: unknown, onChange: () => void): () => void {
  const element = document.getElementById(id)
  const observer = attempt(() => new ResizeObserver(() => onChange()))
  if (element) observer?.observe(element)
  return () => observer?.disconnect()
}
