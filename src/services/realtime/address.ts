import { ApiError } from '@/services/api/apiError'

export const CONFIG_INVALID = 'NEXT_REALTIME_CONFIG_INVALID'

const SOCKET_URL = /^wss?:\/\/[^\s@?#]+\/api\/mobile\/ws\/?$/
const API_BASE_URL = /^https?:\/\/[^\s@?#]+$/

/** The socket's own setting when there is one, else the endpoint below the API base. */
export function realtimeAddress({ wsUrl, apiBaseUrl }: { wsUrl: string; apiBaseUrl: string }): string {
  if (wsUrl) {
    if (!SOCKET_URL.test(wsUrl)) throw new ApiError(503, CONFIG_INVALID, '移动端 WS 地址必须指向新版 /api/mobile/ws')
    return wsUrl.replace(/\/$/, '')
  }
  if (!API_BASE_URL.test(apiBaseUrl)) throw new ApiError(503, CONFIG_INVALID, '缺少有效的新版服务地址')
  const base = apiBaseUrl.replace(/\/+$/, '').replace(/\/api$/, '')
  return `${base.replace(/^http/, 'ws')}/api/mobile/ws`
}
