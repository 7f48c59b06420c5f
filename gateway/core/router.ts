/*
 * Finds the handler for a method and path and runs it with the decoded parameters. Routes are kept
 * sorted by their number of parameters, so the first match is the most literal one, and the order
 * of registration matters only between equals. Signed-in routes wrap their handler in the
 * authenticate call, which runs once the route has matched. A call that no route takes therefore
 * ends in a 404 Refusal, whether or not the caller is signed in.
 */
import { API_PREFIX, Refusal, type Handler, type Method, type PublicCall, type Routes, type User } from './routes'

interface Route {
  method: Method
  path: string
  handler: Handler<PublicCall>
}

export interface Router extends Routes {
  /** The reply to a call; throws a `Refusal`. */
  answer(method: string, path: string, call: Omit<PublicCall, 'params'>): Promise<unknown>
}

/** The values of the pattern's `:name` segments, or undefined when the path is another. */
export function matchPath(pattern: string, path: string): Record<string, string> | undefined {
  const wanted = (pattern.startsWith('/') ? pattern : API_PREFIX + pattern).split('/')
  const given = path.split('/')
  const fits = (segment: string, index: number) =>
    segment.startsWith(':') ? given[index] !== '' : segment === given[index]
  if (wanted.length !== given.length || !wanted.every(fits)) return undefined
  return Object.fromEntries(
    wanted.flatMap((segment, index) => (segment.startsWith(':') ? [[segment.slice(1), given[index]]] : [])),
  )
}

export function createRouter(authenticate: (call: PublicCall) => User): Router {
  const routes: Route[] = []
  // One more than the number of parameters, which is enough for comparing: "sessions/:id" gives 2.
  const parameterCount = (route: Route) => route.path.split(':').length

  function addPublic(method: Method, path: string, handler: Handler<PublicCall>): void {
    routes.push({ method, path, handler })
    routes.sort((first, second) => parameterCount(first) - parameterCount(second))
  }

  return {
    addPublic,
    add: (method, path, handler) => addPublic(method, path, call => handler({ ...call, user: authenticate(call) })),

    async answer(method, path, call) {
      for (const route of routes) {
        // A route without parameters matches with an empty object, which is truthy.
        const params = route.method === method && matchPath(route.path, path)
        // Decoded only after the path was split, so an encoded slash stays inside its parameter.
        if (params) return route.handler({ ...call, params: decodeParams(params) })
      }
      // Never 401: a screen that asks for something not built here must not sign its user out.
      throw new Refusal(404, 'not_found', 'Not found')
    },
  }
}

function decodeParams(params: Record<string, string>): Record<string, string> {
  try {
    return Object.fromEntries(Object.entries(params).map(([name, value]) => [name, decodeURIComponent(value)]))
  } catch {
    // A malformed escape such as "%zz" makes decodeURIComponent throw.
    throw new Refusal(400, 'validation_error', 'Invalid path')
  }
}
