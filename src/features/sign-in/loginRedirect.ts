import { nextPageUrl } from '@/platform/routes/mainPageUrl'
import { MainPagePath } from '@/platform/routes/routing'
import { attempt } from '@/utils/attempt'

/** The mini-program and the native app may hand a query over undecoded, and the sign-in entry encodes it once more. */
const MAX_ENCODINGS = 3

function decodeAddress(encoded: string): string {
  let address = decodeURIComponent(encoded)
  for (let round = 1; round < MAX_ENCODINGS && !address.startsWith('/'); round++) address = decodeURIComponent(address)
  return address
}

function parseQuery(query: string): Record<string, string> {
  const pairs = query.split('&').map(pair => {
    const [key, ...value] = pair.split('=')
    return [decodeURIComponent(key), decodeURIComponent(value.join('='))]
  })
  return Object.fromEntries(pairs)
}

function rebuildTarget(encoded: string): string {
  const [path, query = ''] = decodeAddress(encoded).split('?')
  if (path !== MainPagePath) return MainPagePath
  const parameters = parseQuery(query)
  return nextPageUrl(parameters.section, parameters)
}

/** Where a sign-in leads. Anyone can write the link, so the answer is always an address of the main page built here. */
export function readLoginRedirect(redirect: unknown): string {
  if (typeof redirect !== 'string') return MainPagePath
  return attempt(() => rebuildTarget(redirect)) ?? MainPagePath
}

/** The address of another sign-in page that leads to the same target. */
export function withRedirect(path: string, target: string): string {
  return target === MainPagePath ? path : `${path}?redirect=${encodeURIComponent(target)}`
}
