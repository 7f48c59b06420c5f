export interface AppConfig {
  readonly dataMode: 'real' | 'mock'
  /** The gateway serves "/api/…" below this address. */
  readonly apiBaseUrl: string
  readonly gatewayOrigin: string
  readonly authOrigin: string
  readonly wsUrl: string
  readonly marketWsUrl: string
  readonly appUpdateUrl: string
  /** Where the gateway's origin serves the public pages of shared runs. */
  readonly shareBasePath: string
  /** Milliseconds a call may take unless it names its own time-out. */
  readonly timeout: number
  readonly locale: string
}

type BuildSettings = Partial<Record<keyof AppConfig, string>>

const DEFAULT_TIMEOUT_MS = 10_000

function withoutTrailingSlash(address = ''): string {
  return address.replace(/\/$/, '')
}

export function makeAppConfig(settings: BuildSettings): AppConfig {
  const timeout = Number(settings.timeout)
  return {
    dataMode: settings.dataMode === 'real' ? 'real' : 'mock',
    apiBaseUrl: withoutTrailingSlash(settings.apiBaseUrl),
    gatewayOrigin: withoutTrailingSlash(settings.gatewayOrigin),
    authOrigin: withoutTrailingSlash(settings.authOrigin),
    wsUrl: withoutTrailingSlash(settings.wsUrl),
    marketWsUrl: withoutTrailingSlash(settings.marketWsUrl),
    appUpdateUrl: withoutTrailingSlash(settings.appUpdateUrl),
    shareBasePath: settings.shareBasePath || '/mirt/',
    timeout: Number.isFinite(timeout) && timeout > 0 ? timeout : DEFAULT_TIMEOUT_MS,
    locale: settings.locale || 'zh-CN',
  }
}

// Each setting is spelled out, because the build replaces these expressions as text.
export const AppConfig: AppConfig = makeAppConfig({
  dataMode: import.meta.env.VITE_DATA_MODE,
  apiBaseUrl: import.meta.env.VITE_API_BASE_URL,
  gatewayOrigin: import.meta.env.VITE_GATEWAY_ORIGIN,
  authOrigin: import.meta.env.VITE_AUTH_ORIGIN,
  wsUrl: import.meta.env.VITE_WS_URL,
  marketWsUrl: import.meta.env.VITE_MARKET_WS_URL,
  appUpdateUrl: import.meta.env.VITE_APP_UPDATE_URL,
  shareBasePath: import.meta.env.VITE_SHARE_BASE_PATH,
  timeout: import.meta.env.VITE_TIMEOUT,
  locale: import.meta.env.VITE_LOCALE,
})

export function isRealMode(): boolean {
  return AppConfig.dataMode === 'real'
}
