/** Typing without a longer pause is one step to undo. */
const BURST_MS = 600
const MAX_ENTRIES = 30
const MAX_CHARACTERS = 2_500_000

/** Whole texts, the newest last. */
interface History {
  undo: readonly string[]
  redo: readonly string[]
  lastEditMs: number
}

export const EMPTY_HISTORY: History = { undo: [], redo: [], lastEditMs: 0 }

function withinLimits(entries: string[]): string[] {
  const kept = entries.slice(-MAX_ENTRIES)
  let characters = kept.reduce((sum, text) => sum + text.length, 0)
  while (characters > MAX_CHARACTERS) characters -= kept.shift()!.length
  return kept
}

export function recordEdit(history: History, previousText: string, nowMs: number, isOwnStep: boolean): History {
  const startsStep = isOwnStep || history.undo.length === 0 || nowMs - history.lastEditMs > BURST_MS
  const undo = startsStep ? withinLimits([...history.undo, previousText]) : history.undo
  return { undo, redo: [], lastEditMs: nowMs }
}

/** One step back or forth from the current text; null when there is none. */
export function stepThrough(history: History, direction: 'undo' | 'redo', currentText: string) {
  const entries = history[direction]
  if (entries.length === 0) return null
  const rest = entries.slice(0, -1)
  const stacks =
    direction === 'undo'
      ? { undo: rest, redo: [...history.redo, currentText] }
      : { undo: [...history.undo, currentText], redo: rest }
  return { text: entries[entries.length - 1], history: { ...stacks, lastEditMs: 0 } }
}
