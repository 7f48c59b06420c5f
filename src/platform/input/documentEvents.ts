import { ignore } from '@/utils/attempt'

/** Listens on the browser's document and answers the release function. Silent where there is no document. */
export function onDocumentEvent<Name extends keyof DocumentEventMap>(
  name: Name,
  listener: (event: DocumentEventMap[Name]) => void,
  { capture = false } = {},
): () => void {
  if (typeof document === 'undefined' || !document?.addEventListener) return ignore
  document.addEventListener(name, listener, capture)
  return () => document.removeEventListener(name, listener, capture)
}
