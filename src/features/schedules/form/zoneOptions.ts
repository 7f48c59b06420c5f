/*
 * Builds the choices of a time zone picker. Each zone id becomes an option whose label joins a
 * city name with the zone's UTC offset at one given moment, and whose search text holds several
 * spellings of both. Zones with a Chinese name come first, in the order of their table; the other
 * ids follow, sorted by their own spelling.
 */
import type { SelectOption } from '@/components/popups/popupSlots'
import { hasOwn, ownValue } from '@/utils/values'
import { offsetMinutes, zoneIds } from '../zonedTime/zoneRules'

/** The zones offered first. In pinyin order by hand, because WeChat on Android cannot collate. */
const ZoneCityNames: Record<string, string> = {
  'Pacific/Auckland': '奥克兰',
  'Europe/Paris': '巴黎',
  'Europe/Berlin': '柏林',
  'America/Denver': '丹佛',
  'Asia/Tokyo': '东京',
  'America/Toronto': '多伦多',
  'Asia/Kathmandu': '加德满都',
  'Asia/Kolkata': '加尔各答',
  'Europe/London': '伦敦',
  'America/Los_Angeles': '洛杉矶',
  'Asia/Bangkok': '曼谷',
  'America/New_York': '纽约',
  'Asia/Shanghai': '上海',
  'Asia/Seoul': '首尔',
  'Asia/Taipei': '台北',
  'America/Vancouver': '温哥华',
  'Australia/Sydney': '悉尼',
  'Asia/Hong_Kong': '香港',
  'Etc/UTC': '协调世界时',
  'Asia/Singapore': '新加坡',
  'America/Chicago': '芝加哥',
}

function offsetText(minutes: number | undefined): string {
  if (minutes === undefined) return 'UTC 偏移未知'
  const twoDigits = (value: number) => String(Math.floor(value)).padStart(2, '0')
  // The sign is taken from the number and the digits from its absolute value: -210 gives
  // UTC-03:30, while flooring -3.5 hours would give 4.
  return `UTC${minutes < 0 ? '-' : '+'}${twoDigits(Math.abs(minutes) / 60)}:${twoDigits(Math.abs(minutes) % 60)}`
}

function optionOf(zone: string, now: number): SelectOption<string> {
  const spaced = zone.replace(/_/g, ' ')
  const city = ownValue(ZoneCityNames, zone) ?? spaced
  const offset = offsetText(offsetMinutes(zone, now))
  // For UTC+08:00 this adds UTC+0800 and UTC+8:00.
  const searchText = [zone, spaced, city, offset.replace(':', ''), offset.replace(/([+-])0/, '$1')].join(' ')
  return { value: zone, label: `${city}（${offset}）`, searchText }
}

/** Every zone, and the task's own even where this device does not know it. Some 600 entries: build it once. */
export function scheduleZoneOptions(ownZone: string, now = Date.now()): SelectOption<string>[] {
  // The named zones are left out here because the last line puts them in front; the set keeps
  // ownZone from appearing twice.
  const others = [...new Set([...zoneIds(), ownZone])].filter(zone => zone && !hasOwn(ZoneCityNames, zone))
  const sortKey = (zone: string) => zone.replace(/_/g, ' ').toLowerCase()
  others.sort((first, second) => (sortKey(first) < sortKey(second) ? -1 : 1))
  return [...Object.keys(ZoneCityNames), ...others].map(zone => optionOf(zone, now))
}
