/**
 * Tells of an Escape pressed inside the element with this id, unless something in it has used the key.
 * Only the web has the key: see the twin of this file.
 */
export const useEscapeKey: (elementId: string, onEscape: () => void) => void = () => {}
