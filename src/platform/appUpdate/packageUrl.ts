/** Addresses by hand: the native engine has no `URL`. */

const UPDATES_PATH = '/api/app/updates/'

/** In lower case. Null also for an authority that parsers may read differently: with "@", "\" or blanks. */
export function httpOriginOf(url: string): string | null {
  return /^https?:\/\/[^/?#@\\\s]+(?=[/?#]|$)/i.exec(url)?.[0].toLowerCase() ?? null
}

export function isHttps(url: string): boolean {
  return /^https:\/\//i.test(url)
}

function pathOf(reference: string): string {
  return reference.split(/[?#]/)[0]
}

function withoutDotSegments(path: string): string {
  const kept: string[] = []
  for (const segment of path.split('/').slice(1)) {
    if (segment === '..') kept.pop()
    else if (segment !== '.') kept.push(segment)
  }
  return `/${kept.join('/')}`
}

function resolveReference(reference: string, base: string): string {
  const origin = httpOriginOf(base)
  const hasScheme = /^[a-z][a-z\d+.-]*:/i.test(reference)
  if (!origin || hasScheme) return reference
  if (reference.startsWith('//')) return `${origin.split(':')[0]}:${reference}`

  const basePath = pathOf(base.slice(origin.length)) || '/'
  const path = pathOf(reference)
  if (!path) return origin + basePath + reference
  const folder = path.startsWith('/') ? '' : basePath.slice(0, basePath.lastIndexOf('/') + 1)
  return origin + withoutDotSegments(folder + path) + reference.slice(path.length)
}

/** A gateway names its packages relative to its own base, which may have a path below the host. */
export function resolvePackageUrl(apkUrl: string, manifestUrl: string): string {
  if (/^https?:\/\//i.test(apkUrl)) return apkUrl
  const baseLength = manifestUrl.indexOf(UPDATES_PATH)
  if (baseLength > 0) return `${manifestUrl.slice(0, baseLength)}/${apkUrl.replace(/^\/+/, '')}`
  return resolveReference(apkUrl, manifestUrl)
}
