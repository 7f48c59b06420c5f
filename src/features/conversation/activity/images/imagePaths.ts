/** From the paths that tools report to paths inside the workspace. */
import { hasControlCharacter } from '@/stores/next/workbench/paths'

const SANDBOX_ROOT = '/home/mirt/workspace/'
export const MAX_PATH_LENGTH = 2048
const SCHEME = /^[a-z][a-z0-9+.-]*:/i

export function isPlainPath(path: unknown): path is string {
  return typeof path === 'string' && !path.includes('\\') && !hasControlCharacter(path) && !SCHEME.test(path)
}

/** The strict form, for paths that become links: nothing is tidied up. */
export function imageSourcePath(path: unknown): string | undefined {
  if (!isPlainPath(path) || path.length > MAX_PATH_LENGTH) return undefined
  const relative = path.startsWith(SANDBOX_ROOT) ? path.slice(SANDBOX_ROOT.length) : path
  return relative.split('/').some(segment => /^\.{0,2}$/.test(segment)) ? undefined : relative
}

/** The lenient form, for telling whether two images are of one file: "./" and doubled slashes are dropped. */
export function workspaceImagePath(path: unknown): string | undefined {
  if (!isPlainPath(path)) return undefined
  const segments = path.split('/').filter(segment => segment !== '' && segment !== '.')
  if (segments.includes('..')) return undefined

  const tidy = segments.join('/')
  if (!path.startsWith('/')) return tidy || undefined
  return `/${tidy}`.startsWith(SANDBOX_ROOT) ? `/${tidy}`.slice(SANDBOX_ROOT.length) : undefined
}
