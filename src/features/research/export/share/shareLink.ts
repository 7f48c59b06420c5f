import type { AppConfig } from '@/platform/config'
import type { ResearchAssetKind } from '@/services/api/records/research'
import { encodePathSegment, originOf } from '@/services/api/requestUrl'

/** The public page of a shared run. Throws when no link can be made. */
export function shareLink(
  kind: ResearchAssetKind,
  token: string,
  { apiBaseUrl, shareBasePath }: Pick<AppConfig, 'apiBaseUrl' | 'shareBasePath'>,
): string {
  const origin = originOf(apiBaseUrl)
  if (!origin || !token) throw new Error('分享链接无效')
  const basePath = shareBasePath.replace(/^\/+|\/+$/g, '')
  const page = kind === 'factor' ? 'share/factor' : 'share/backtest'
  return [origin, basePath, page, encodePathSegment(token)].filter(Boolean).join('/')
}
