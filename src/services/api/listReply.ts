/** Checks of a reply's outer form, so that a wrong one fails with a sentence instead of showing as an empty list. */
import { isRecord, recordsIn, type UnknownRecord } from '@/utils/values'
import { ApiError } from './apiError'

export const malformed = () => new ApiError(0, 'INVALID_RESPONSE', '服务返回的数据格式有误，请稍后重试')

export function recordOf<Reply>(reply: Reply): Reply & UnknownRecord {
  if (!isRecord(reply)) throw malformed()
  return reply
}

/** The records of the reply's list of this name. */
export function listIn<Key extends string, Item extends object>(reply: Record<Key, Item[]>, key: Key): Item[] {
  const list: unknown = recordOf(reply)[key]
  if (!Array.isArray(list)) throw malformed()
  return recordsIn(list as Item[])
}

/** Entries that cannot be read are left out. A list of such entries alone must not pass for an empty one. */
export function entriesOf<Item>(list: unknown, read: (entry: UnknownRecord) => Item | null): Item[] {
  if (!Array.isArray(list)) throw malformed()
  const items = recordsIn(list as unknown).flatMap(entry => read(entry) ?? [])
  if (items.length === 0 && list.length > 0) throw malformed()
  return items
}

/** For a write whose reply is not read. Any body confirms it except a web page, such as a Wi-Fi portal's. */
export function acknowledged(reply: unknown): void {
  if (typeof reply === 'string' && reply.trim().startsWith('<')) throw malformed()
}
