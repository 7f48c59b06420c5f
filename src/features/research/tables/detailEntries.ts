/*
 * Flattens a value of any depth into labelled lines. Lists and records are walked recursively,
 * each level extending the prefix, until a plain value ends the path and is written as text.
 */
import { NO_VALUE } from '@/utils/text'
import { isRecord, toNumberOrNull } from '@/utils/values'
import { isPresent } from '../results/format/looseValues'
import { detailLabel, statusWord } from './detailLabels'

const BYTES_PER_MB = 1024 * 1024

/** The gateway's own book-keeping, which tells a user nothing. */
const HiddenKeys = [
  'request_id',
  'owner',
  'attempt',
  'source_seq',
  'protocol',
  'result_persistence',
  'billing_strategy',
  'rule_source',
  'pricing_snapshot',
  'display_pricing',
  'path_revision',
  'event_seq',
  'updated_by',
  'read_watermark',
  'read_completion_seq',
  'completion_seq',
]

interface DetailEntry {
  label: string
  text: string
}

function memberText(key: string, value: unknown): string {
  if (!isPresent(value)) return NO_VALUE
  // The ending of the key decides the unit: 1572864 under a key ending in _bytes reads "1.5 MB". A
  // value that is no number falls back to plain text.
  const bytes = key.endsWith('_bytes') ? toNumberOrNull(value) : null
  return bytes === null ? statusWord(String(value)) : `${(bytes / BYTES_PER_MB).toFixed(1)} MB`
}

/** One line for each plain value in a record, labelled with the way to it. */
export function detailEntries(value: unknown, prefix = ''): DetailEntry[] {
  if (!isPresent(value)) return []
  if (Array.isArray(value)) return value.flatMap((item, index) => detailEntries(item, `${prefix}${index + 1}. `))
  if (!isRecord(value)) return [{ label: prefix, text: statusWord(String(value)) }]

  return Object.entries(value).flatMap(([key, member]) => {
    if (HiddenKeys.includes(key)) return []
    const label = prefix + detailLabel(key)
    // typeof null is 'object', so null is excluded here and keeps a line of its own. An empty
    // record or list yields no line.
    const isNested = typeof member === 'object' && member !== null
    return isNested ? detailEntries(member, `${label} · `) : [{ label, text: memberText(key, member) }]
  })
}
