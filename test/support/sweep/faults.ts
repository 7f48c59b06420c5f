/** The ways in which one call can go wrong, played between the app and the local gateway. */
import { matches, type Match } from '@gateway/core/faults'
import { isRecord } from '@/utils/values'
import { platform } from '../fakePlatform'

export type Fault =
  /** No reply: the gateway never hears of the call, and the platform reports this. */
  | { errMsg: string }
  /** The gateway never hears of the call; something on the way answers. */
  | { status: number; body: unknown }
  /** The gateway acts, and its reply arrives changed. */
  | { damage: (body: unknown) => unknown }

/** After these nothing was done, and the app has nothing to show. */
export const FAILURES = {
  refused: { errMsg: 'request:fail net::ERR_CONNECTION_REFUSED' },
  '500 page': { status: 500, body: '<html><body><h1>500 Internal Server Error</h1></body></html>' },
  'time-out': { errMsg: 'request:fail timeout' },
  null: { status: 200, body: null },
  text: { status: 200, body: '<html>Sign in to this network</html>' },
  '[null]': { status: 200, body: [null] },
  '{}': { status: 200, body: {} },
} satisfies Record<string, Fault>

export type FailureName = keyof typeof FAILURES

/** Without these a reply is seldom read any further, and the damage to its other fields would go unseen. */
const NAMING_FIELD = /^(id|.*_id|code|success|path|path_revision|status|state|role|kind|type|symbol|date)$/

function mapFields(
  value: unknown,
  change: (field: unknown, depth: number) => unknown,
  depth = 0,
  spared = NAMING_FIELD,
): unknown {
  if (Array.isArray(value)) return value.map(item => mapFields(item, change, depth, spared))
  if (!isRecord(value)) return value
  const changed = ([name, field]: [string, unknown]) =>
    spared.test(name) ? field : change(mapFields(field, change, depth + 1, spared), depth)
  return Object.fromEntries(Object.entries(value).map(entry => [entry[0], changed(entry)]))
}

const isNested = (value: unknown) => typeof value === 'object' && value !== null
/** Can't even be turned into a text. */
const ODD = { odd: 1, toString: 1 }

function withOddItems(value: unknown): unknown {
  if (!Array.isArray(value)) return value
  const odd = value
    .filter(isRecord)
    .slice(0, 1)
    .map(item => mapFields(item, () => ODD, 0, /^$/))
  return [null, {}, ...odd, ...value]
}

/** The right shape with something wrong in it. The app may refuse such a reply or use what is sound in it. */
export const DAMAGES = {
  'odd items in every list': { damage: body => withOddItems(mapFields(body, withOddItems)) },
  'objects for plain values': { damage: body => mapFields(body, field => (isNested(field) ? field : ODD)) },
  'objects for names': { damage: body => mapFields(body, field => (isNested(field) ? field : ODD), 0, /^$/) },
  'numbers for inner lists and objects': {
    damage: body => mapFields(body, (field, depth) => (depth > 0 && isNested(field) ? 7 : field)),
  },
} satisfies Record<string, Fault>

type RequestOptions = Parameters<typeof platform.uni.request>[0]

function bodyFor({ responseType }: RequestOptions, body: unknown): unknown {
  return responseType === 'arraybuffer' ? new TextEncoder().encode(JSON.stringify(body)).buffer : body
}

/** Stands in the way of the running test's calls. */
export function interceptCalls(call: Match, where: (url: URL, body: unknown) => boolean = () => true) {
  const send = platform.uni.request.getMockImplementation()!
  const line = { fault: undefined as Fault | undefined, struck: 0, underWay: 0 }

  function strike(fault: Fault, options: RequestOptions) {
    if ('damage' in fault) {
      return send({ ...options, success: reply => options.success?.({ ...reply, data: fault.damage(reply.data) }) })
    }
    setTimeout(() => {
      if ('errMsg' in fault) options.fail?.(fault)
      else options.success?.({ statusCode: fault.status, data: bodyFor(options, fault.body), header: {} })
      options.complete?.({})
    })
    return { abort() {} }
  }

  platform.uni.request.mockImplementation(given => {
    const url = new URL(given.url)
    const isAimedAt = matches(call, { method: given.method ?? 'GET', path: url.pathname }) && where(url, given.data)
    const fault = isAimedAt ? line.fault : undefined
    line.underWay += 1
    const options: RequestOptions = {
      ...given,
      complete(outcome) {
        line.underWay -= 1
        if (fault && fault === line.fault) line.struck += 1
        given.complete?.(outcome)
      },
    }
    return (fault ? strike(fault, options) : send(options)) as ReturnType<typeof send>
  })

  return line
}
