/** What all operations of the gateway API are made of. */
import type { HttpMethod } from '@/platform/network/request'
import { apiRequest } from '../http'
import { buildQueryString, encodePathSegment } from '../requestUrl'

export type Query = Record<string, string | number | boolean | null | undefined>

/** A path below "/api/". One with ids in it is built inside the call, so that a refused id rejects and never throws. */
type ApiPath = string | (() => string)

/** Tag for paths with ids in them: each value becomes exactly one segment. */
export function at(texts: TemplateStringsArray, ...segments: string[]): ApiPath {
  return () => segments.reduce((path, segment, index) => path + encodePathSegment(segment) + texts[index + 1], texts[0])
}

export async function apiGet<Reply = unknown>(path: ApiPath, query?: Query): Promise<Reply> {
  const search = buildQueryString(query)
  return apiRequest<Reply>(rooted(path) + (search && `?${search}`))
}

/** Without a body no data is sent at all, which the gateway tells apart from `{}`. */
export async function apiSend<Reply = unknown>(
  path: ApiPath,
  body?: object,
  method: HttpMethod = 'POST',
): Promise<Reply> {
  return apiRequest<Reply>(rooted(path), { method, data: body })
}

export function apiDelete(path: ApiPath): Promise<unknown> {
  return apiSend(path, undefined, 'DELETE')
}

function rooted(path: ApiPath): string {
  return `/api/${typeof path === 'string' ? path : path()}`
}
