/*
 * Exercises the workspace routes over HTTP against a real gateway, started anew for each test. The
 * helper send signs a request in as a user, 1001 unless told otherwise; ask returns the parsed
 * body and statusOf just the status. Some tests also reach into the gateway object, to place files
 * or seed a session that the routes must then show.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import { API_PREFIX } from '../core/routes'
import { startGateway, type Gateway } from '../index'

let gateway: Gateway

beforeEach(async () => void (gateway = await startGateway({ sampleData: false })))
afterEach(() => gateway.close())

function send(method: string, path: string, data?: object, userId = 1001) {
  const headers = { authorization: gateway.accounts.issueToken(userId), uid: String(userId), 'zentrafol-auth': '2' }
  // A Buffer goes out as it is, anything else as JSON. With no data, JSON.stringify gives
  // undefined and the request has no body.
  const isRaw = Buffer.isBuffer(data)
  // Cutting /api/ lets a URL from a reply be passed in like a plain route path.
  return fetch(gateway.url + API_PREFIX + path.replace('/api/', ''), {
    method,
    headers: { ...headers, 'content-type': isRaw ? 'application/octet-stream' : 'application/json' },
    body: isRaw ? data : JSON.stringify(data),
  })
}

interface Reply extends Record<string, unknown> {
  url: string
  entries: { path: string }[]
}

const ask = async (...call: Parameters<typeof send>) => (await (await send(...call)).json()) as Reply
const statusOf = async (...call: Parameters<typeof send>) => (await send(...call)).status

it('lets its owner, and nobody else, find and download an upload', async () => {
  // Not valid UTF-8, and ending in CR LF, so a detour through text would change them.
  const bytes = Buffer.from([0, 255, 13, 10])
  const { id } = await ask('POST', 'workspace/uploads', { request_id: 'r', name: '../持仓.bin', size: 4 })
  expect(await statusOf('PUT', `workspace/uploads/${id}/content`, bytes, 1002)).toBe(404)
  // Three bytes of the declared four fail the upload; the full content afterwards shows that a
  // failed one can be retried.
  expect(await ask('PUT', `workspace/uploads/${id}/content`, bytes.subarray(1))).toMatchObject({ status: 'failed' })
  await send('PUT', `workspace/uploads/${id}/content`, bytes)

  const paths = (await ask('GET', 'workspace/search?q=持仓')).entries.map(entry => entry.path)
  expect(paths).toEqual(['uploads/_._持仓.bin'])
  expect((await ask('GET', 'workspace/search?q=持仓', undefined, 1002)).entries).toEqual([])

  const { url } = await ask('POST', 'mobile/download-ticket', { paths })
  // The other user's attempt must not use up the ticket, while the owner's own download does.
  expect(await statusOf('GET', url, undefined, 1002)).toBe(404)
  expect(Buffer.from(await (await send('GET', url)).arrayBuffer())).toEqual(bytes)
  expect(await statusOf('GET', url)).toBe(404)
})

it('saves only over the version that was read, and once for each request', async () => {
  const { etag } = await ask('GET', 'workspace/files/content?path=AGENTS.md')
  const save = { path: 'AGENTS.md', content: '新的说明', base_etag: etag, request_id: 'first' }
  const saved = await ask('PUT', 'workspace/files/content', save)
  // The base_etag is out of date by now, so an equal reply shows that the request was recognized
  // by its id.
  expect(await ask('PUT', 'workspace/files/content', save)).toEqual(saved)
  expect(await ask('GET', 'workspace/files/content?path=AGENTS.md')).toMatchObject({ ...saved, content: '新的说明' })

  const statusOfSave = (path: string) =>
    statusOf('PUT', 'workspace/files/content', { ...save, path, request_id: 'next' })
  const paths = ['AGENTS.md', 'gone.md', 'Skills/MirtSkills/选股/SKILL.md']
  // In the order of paths: changed since it was read, missing, and not open to writing.
  expect(await Promise.all(paths.map(statusOfSave))).toEqual([409, 404, 403])
  expect(await statusOf('GET', 'workspace/files/content?path=报告/净值曲线.png')).toBe(415)
})

it('pages a directory, whose revision follows only its own listing', async () => {
  const files = gateway.workspace.filesOf(1001)
  // The folder xy shares its first letter with x but lies outside it, so it must not be listed.
  for (const path of ['x/b.txt', 'x/a.txt', 'x/z/deep.txt', 'xy/other.txt']) files.write(path, '')
  const first = await ask('GET', 'workspace/tree?path=x&limit=2')
  expect(first).toMatchObject({ entries: [{ path: 'x/z' }, { path: 'x/a.txt' }], has_more: true, next_offset: 2 })

  const revisions = async () => (await ask('POST', 'workspace/tree/revisions', { paths: ['x'] })).revisions
  const unchanged = [{ path: 'x', status: 'directory', revision: first.revision }]
  // A change two levels down leaves the listing of x as it was; removing x/z does not.
  files.write('x/z/deeper.txt', '')
  expect(await revisions()).toEqual(unchanged)
  files.remove('x/z')
  expect(await revisions()).not.toEqual(unchanged)
})

it('holds what the agent wrote', async () => {
  gateway.conversation.seedSession({ turns: ['写一个脚本'] })
  const [{ path }] = (await ask('GET', 'workspace/search?q=momentum')).entries
  expect((await ask('GET', `workspace/files/content?path=${path}`)).content).toContain('def momentum_rank')
})

it.each([
  ['workspace/skills/search?q=选股', { source: 'official_skill', name: '选股助手' }],
  ['workspace/skills/search?q=复盘', { source: 'personal_skill', path: 'Skills/CustomSkills/我的技能/SKILL.md' }],
  ['asset-references/search?q=低波动', { kind: 'factor', title: '低波动因子' }],
])('answers %s', async (path, hit) => {
  expect((await ask('GET', path)).items).toContainEqual(expect.objectContaining(hit))
})
