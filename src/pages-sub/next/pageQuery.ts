import type { MainPageIdKey } from '@/platform/routes/mainPageUrl'
import { isWeixinPlatform } from '@/platform/probes'
import { attempt } from '@/utils/attempt'

export type MainPageQuery = Partial<Record<'section' | MainPageIdKey, string>>

/** WeChat hands the values over as they stand in the address; the other platforms have decoded them. */
function decoded(value: string): string {
  return isWeixinPlatform() ? (attempt(() => decodeURIComponent(value)) ?? value) : value
}

/** The texts of the query. The screens judge what they say. */
export function pageQueryFrom(loaded: Record<string, unknown> = {}): MainPageQuery {
  const texts = Object.entries(loaded).flatMap(([key, value]) =>
    typeof value === 'string' ? [[key, decoded(value)]] : [],
  )
  return Object.fromEntries(texts)
}
