import type { FieldState } from '../composer/field/fieldContract'

/** An "@…" or "/…" that ends at the caret. */
export interface ReferenceTrigger {
  kind: 'mention' | 'slash'
  /** The position of the "@" or "/". */
  from: number
  to: number
  query: string
  /** Any edit or caret move makes another one. */
  signature: string
  /** The slash token is the whole input, so it may be a command. */
  leadingSlashToken: boolean
}

const MailNameCharacter = /[A-Za-z0-9._%+-]/
const PathOrAddressStart = /(?:https?|ftp|file|mailto):$|(?:^|[\s([{])\.\.?$|(?:^|[\s([{,，])~$|^[a-z]:$/i
/** Longer than anything that `PathOrAddressStart` looks for. */
const LOOK_BACK = 10

// Engines built without Unicode tables, as on some Android phones, have no \p{L}: these blocks hold the other signs.
const EndsWithForeignSign =
  /(?:[\u0080-\u00bf\u00d7\u00f7\u2000-\u2bff\u2e00-\u2e7f\u3000-\u3004\u3008-\u3020\u30fb\ufe10-\ufe6f\uff00-\uff0f\uff1a-\uff20\uff3b-\uff40\uff5b-\uff65\uffe0-\uffff]|\ufe0f|[\ud83c-\ud83e][\udc00-\udfff])$/

function endsInsideWord(text: string): boolean {
  const isAscii = text === '' || text.charCodeAt(text.length - 1) < 128
  return isAscii ? /[\w\\/]$/.test(text) : !EndsWithForeignSign.test(text)
}

function isMention(text: string, from: number, caret: number): boolean {
  return !MailNameCharacter.test(text.charAt(from - 1)) && !/\s/.test(text.slice(from + 1, caret))
}

function isSlashToken(text: string, from: number, caret: number): boolean {
  const before = text.slice(Math.max(0, from - LOOK_BACK), from)
  if (endsInsideWord(before) || PathOrAddressStart.test(before)) return false
  return !/\s/.test(text.slice(from + 1, caret)) && !/^[^\s/]*\//.test(text.slice(caret))
}

export function detectReferenceTrigger(text: string, field: FieldState, scopeKey = ''): ReferenceTrigger | null {
  const { caret } = field
  if (!field.focused || field.composing || !field.selectionEmpty || caret < 1 || caret > text.length) return null

  const triggerAt = (kind: ReferenceTrigger['kind'], from: number): ReferenceTrigger => ({
    kind,
    from,
    to: caret,
    query: text.slice(from + 1, caret),
    signature: [scopeKey, kind, from, caret, text].join('\0'),
    leadingSlashToken: kind === 'slash' && /^\/[^\s/]*$/.test(text),
  })

  const atSign = text.lastIndexOf('@', caret - 1)
  if (atSign >= 0 && isMention(text, atSign, caret)) return triggerAt('mention', atSign)
  const slash = text.lastIndexOf('/', caret - 1)
  return slash >= 0 && isSlashToken(text, slash, caret) ? triggerAt('slash', slash) : null
}
