/*
 * Checks what each operation puts on the wire, by calling it against the fake gateway and
 * comparing the first logged request with an expected line and body. A stock reply lets the calls
 * settle, so replies are not the subject here. The last cases go the other way: an unsafe id must
 * fail before anything reaches the log.
 */
import { lendCredential, useGateway } from '@test/support/gateway'
import { beforeEach, expect, it } from 'vitest'
import { GatewayApi as api } from './gatewayApi'

const gateway = useGateway({ sampleData: false })
// One body serves every route, with an empty list under several names. A call whose reply check
// failed would reject, and its request would not be compared.
beforeEach(() => {
  lendCredential(gateway)
  gateway.faults.answer('*', 200, { sessions: [], entries: [], turns: [], factors: [], strategies: [], items: [] })
})

/**
 * The blank `thinking_level`, the empty `asset_references` and the reference's `name` are given on
 * purpose: none of them may appear in `message`, the body expected below.
 */
const config = {
  model_id: 'm',
  thinking_level: '',
  workspace_references: [{ kind: 'file' as const, path: 'a.py', name: 'A' }],
  asset_references: [],
}
const message = { text: '你好', request_id: 'r', model_id: 'm', workspace_references: [{ kind: 'file', path: 'a.py' }] }

it.each<[string, unknown, () => Promise<unknown>]>([
  ['GET sessions?limit=30', undefined, () => api.sessions.list('  ')],
  [
    'GET sessions/a%2Fb%3F%20/turns?limit=5&before=c',
    undefined,
    () => api.sessions.turns('a/b? ', { before: 'c', limit: 5 }),
  ],
  [
    'POST sessions/s/messages',
    { ...message, delivery_mode: 'queue' },
    () => api.sessions.send('s', '你好', 'r', config),
  ],
  ['POST sessions/s/messages/m/retry', message, () => api.sessions.retry('s', 'm', '你好', 'r', config)],
  ['POST sessions/s/abort', undefined, () => api.sessions.abort('s')],
  ['POST sessions', {}, () => api.sessions.create()],
  ['GET workspace/tree?offset=0&limit=100', undefined, () => api.workspace.tree()],
  ['PATCH schedules/s', { enabled: false }, () => api.schedules.enable('s', false)],
  ['PATCH schedules/s', { enabled: true, expected_version: null }, () => api.schedules.enable('s', true, null)],
  ['GET factors?limit=24', undefined, () => api.factors.list({ market: 'all', query: ' ', includeCounts: true })],
  [
    'GET strategies?limit=24&market=etf&include_counts=false',
    undefined,
    () => api.strategies.list({ market: 'etf', includeCounts: false }),
  ],
  ['POST factors/f/analyses', {}, () => api.factors.run('f', {})],
  ['POST strategies/s/backtests', {}, () => api.strategies.run('s', {})],
  ['DELETE strategy-backtests/b/share', undefined, () => api.strategies.revokeShare('b')],
  [
    'GET strategy-backtests/b/result?field=trades&offset=0&limit=20',
    undefined,
    () => api.strategies.result('b', 'trades', 0, 100, { limit: 20 }),
  ],
  ['GET factor-versions', undefined, () => api.strategies.factorVersions({})],
])('sends %s with %j', async (line, body, call) => {
  await call()
  const [{ method, path, query, body: sent }] = gateway.log
  // Encodes the logged query again, so expected lines use its form. An empty query adds no
  // question mark.
  const search = String(new URLSearchParams(query))
  expect(`${method} ${path.replace('/velmoApi/mirt/api/', '')}${search && `?${search}`}`).toBe(line)
  expect(sent).toEqual(body)
})

// URL parsers read `%2e%2E` as `..` too, so escaping alone would not keep such an id inside its
// segment. The refusal must arrive as a rejection, not as a synchronous throw.
it.each(['.', '..', '%2e%2E'])('does not let the id %s steer a call elsewhere', async id => {
  await expect(api.sessions.remove(id)).rejects.toMatchObject({ status: 400, code: 'UNSAFE_REQUEST_URL' })
  expect(gateway.log).toEqual([])
})
