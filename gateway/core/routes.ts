import type { IncomingHttpHeaders } from 'node:http'

export type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'

export interface User {
  id: number
  name: string
  image: string | null
}

export interface PublicCall {
  /** The decoded `:name` segments of the route. */
  params: Record<string, string>
  query: URLSearchParams
  headers: IncomingHttpHeaders
  /** The parsed JSON body, or a Buffer for "application/octet-stream"; undefined when the call had none. */
  body: unknown
}

export interface Call extends PublicCall {
  user: User
}

/** Thrown by a handler to answer with an error body. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message = code,
    /** With it, the body is `{ detail: { code, message, …these } }`. */
    readonly detail?: Record<string, unknown>,
  ) {
    super(message)
  }
}

/** Returned by a handler to answer with something other than JSON. */
export class Bytes {
  constructor(
    readonly contentType: string,
    readonly data: Buffer | string,
  ) {}
}

/** What a handler returns is the JSON body of a 200 reply. */
export type Handler<C> = (call: C) => unknown

/**
 * Paths without a leading "/" lie below the gateway API ("sessions/:id"); the others lie at the origin
 * ("/velmoApi/login/pw"). Of two routes that match, the one with fewer parameters answers.
 */
export interface Routes {
  /** A route for signed-in users: token and user id are checked before the handler runs. */
  add(method: Method, path: string, handler: Handler<Call>): void
  addPublic(method: Method, path: string, handler: Handler<PublicCall>): void
}

export const API_PREFIX = '/velmoApi/mirt/api/'
