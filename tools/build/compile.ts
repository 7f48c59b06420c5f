import { rmSync } from 'node:fs'
import { scripts } from '../project'
import { runNode, type RunOptions } from '../runNode'

/** Our names for the platforms, and the framework's. */
const FRAMEWORK_NAMES = { web: 'h5', weixin: 'mp-weixin', app: 'app' }

export type Platform = keyof typeof FRAMEWORK_NAMES

export const isPlatform = (name: string): name is Platform => Object.hasOwn(FRAMEWORK_NAMES, name)

// Without this the compiler sends a machine id to its vendor.
const NO_TELEMETRY = { CI: '1' }

interface BuildOptions extends RunOptions {
  /** By default the platform's folder in dist/build. */
  outDir?: string
}

export function build(platform: Platform, { outDir, env, ...options }: BuildOptions = {}) {
  if (outDir) rmSync(outDir, { recursive: true, force: true })
  return runNode([scripts.uni, 'build', '-p', FRAMEWORK_NAMES[platform]], {
    ...options,
    env: { ...env, ...NO_TELEMETRY, NODE_ENV: 'production', ...(outDir && { UNI_OUTPUT_DIR: outDir }) },
  })
}

/** Rebuilds into dist/dev on every change; for the web it runs the development server. */
export function watch(platform: Platform, env: Record<string, string> = {}) {
  return runNode([scripts.uni, '-p', FRAMEWORK_NAMES[platform]], { env: { ...env, ...NO_TELEMETRY }, isLive: true })
}

/** The build settings that send every call to one local gateway. */
export function settingsForGateway(origin: string) {
  const socketOrigin = origin.replace(/^http/, 'ws')
  return {
    VITE_DATA_MODE: 'real',
    VITE_API_BASE_URL: `${origin}/velmoApi/mirt`,
    VITE_GATEWAY_ORIGIN: origin,
    VITE_AUTH_ORIGIN: origin,
    VITE_WS_URL: `${socketOrigin}/velmoApi/mirt/api/mobile/ws`,
    VITE_MARKET_WS_URL: `${socketOrigin}/ws-native`,
    VITE_APP_UPDATE_URL: `${origin}/velmoApi/mirt/api/app/updates/android`,
  }
}
