/*
 * Runs a real gateway over HTTP and checks the sign-in headers, the account service, connection
 * faults and the serving of web files. Each test starts its own gateway without sample data and
 * relies on changed passwords, used challenges and planned faults not carrying over. Only the
 * temporary folder is shared, and it is removed at the end. The helper call sends the signed-in
 * headers unless given others, while post sends none.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, describe, expect, it } from 'vitest'
import { startGateway, type Gateway } from './index'

const API = '/velmoApi/mirt/api'
const DIGEST = '47b7bfb65fa83ac9a71dcb0f6296bb6e'
const OTHER_DIGEST = 'dc0381c130b2538bab09ea9e33e71077'
const known = { countryCode: '86', phoneNumber: '13800138000' }
const unknown = { countryCode: '86', phoneNumber: '13900139000' }

const folder = mkdtempSync(join(tmpdir(), 'mirt-gateway-'))
const webRoot = join(folder, 'web')
mkdirSync(webRoot)
writeFileSync(join(webRoot, 'index.html'), 'the app')
// Lies beside the web root, so that a path leading one level up would find a real file.
writeFileSync(join(folder, 'private.txt'), 'not for the web')

let gateway: Gateway
let signedIn: Record<string, string>

beforeEach(async () => {
  gateway = await startGateway({ webRoot, sampleData: false })
  signedIn = { authorization: gateway.accounts.issueToken(1001), uid: '1001', 'zentrafol-auth': '2' }
})
afterEach(() => gateway.close())
afterAll(() => rmSync(folder, { recursive: true }))

async function call(method: string, path: string, data?: unknown, headers = signedIn) {
  // For undefined data JSON.stringify gives undefined, so a GET goes out with no body, as fetch
  // requires.
  const reply = await fetch(gateway.url + path, { method, headers, body: JSON.stringify(data) })
  return { status: reply.status, body: (await reply.json()) as { code?: string; data?: unknown } }
}

async function post(path: string, data: object) {
  return (await call('POST', `/velmoApi/${path}`, data, {})).body
}

describe('who is asking', () => {
  // The changes are functions because signedIn is filled in beforeEach, after this table is built.
  it.each<[string, number, () => Record<string, string>]>([
    ['the right headers', 200, () => ({})],
    ['an unknown token', 401, () => ({ authorization: 'guess' })],
    ['a scheme word before the token', 401, () => ({ authorization: `Bearer ${signedIn.authorization}` })],
    ["another user's id", 401, () => ({ uid: '1002' })],
    ['another sign-in scheme', 401, () => ({ 'zentrafol-auth': '1' })],
  ])('answers %s with %i', async (_, status, change) => {
    expect((await call('GET', `${API}/models`, undefined, { ...signedIn, ...change() })).status).toBe(status)
  })

  it('does without the user id only for the user record', async () => {
    // Touches the headers of this test alone, since beforeEach makes the object anew.
    delete signedIn.uid
    expect((await call('GET', '/velmoApi/user/info')).body.data).toMatchObject({ id: 1001 })
    expect((await call('GET', `${API}/models`)).status).toBe(401)
  })

  it('answers what it does not have with 404, also to a stranger', async () => {
    const reply = await call('GET', `${API}/no-such-thing`, undefined, {})
    expect(reply).toMatchObject({ status: 404, body: { code: 'not_found' } })
  })
})

describe('the account service', () => {
  // The password route takes the number from phone, not phoneNumber; spreading known instead is
  // what makes the fourth case below a validation error.
  const byPassword = (password: string) => ({ countryCode: '86', phone: known.phoneNumber, password })

  // A wrong password and an unknown number share 1001, so the reply does not tell which of the two
  // was wrong.
  it.each([
    ['login/pw', byPassword(OTHER_DIGEST), '1001'],
    ['login/pw', { ...byPassword(DIGEST), phone: unknown.phoneNumber }, '1001'],
    ['login/pw', byPassword('Passw0rd!'), 'validation_error'],
    ['login/pw', { ...known, password: DIGEST }, 'validation_error'],
    ['login/loginByPhone', { ...known, code: '000000' }, '1003'],
    ['login/loginByPhone', { ...unknown, code: '123456' }, '1002'],
    ['login/registerByPhone', { ...known, code: '123456', password: DIGEST }, '1004'],
    ['login/password/recover', { ...known, code: '000000', password: DIGEST }, '1003'],
  ])('refuses %s %j with %s', async (path, data, code) => {
    expect((await post(path, data)).code).toBe(code)
  })

  it('takes only the new password after a reset', async () => {
    await post('login/password/recover', { ...known, code: '123456', password: OTHER_DIGEST })
    expect((await post('login/pw', byPassword(DIGEST))).code).toBe('1001')
    expect((await post('login/pw', byPassword(OTHER_DIGEST))).code).toBe('200')
  })

  it('sends one code for each challenge', async () => {
    const challenge = (await call('GET', '/velmoApi/login/slideCaptcha')).body.data as Record<string, string>
    const request = { ...known, type: 'LOGIN_REGISTER', uid: challenge.challengeId, durationMs: 1000 }
    const send = async (captcha: string) => (await post('sms/send', { ...request, captcha })).code

    // A wrong guess leaves the challenge usable; the accepted code uses it up, so the same text
    // fails the second time.
    expect(await send('guess')).toBe('1005')
    expect(await send(challenge.verificationCode)).toBe('200')
    expect(await send(challenge.verificationCode)).toBe('1005')
  })
})

it.each([
  ['loseReply', 'glm-test'],
  ['refuseConnection', 'claude-test'],
] as const)('after %s the call has failed and the model is %s', async (fault, model) => {
  // The call fails either way; the model read afterwards tells whether the gateway acted before
  // the connection broke.
  gateway.faults[fault]('PUT user/config')
  await expect(call('PUT', `${API}/user/config`, { model_id: 'glm-test' })).rejects.toThrow()
  expect((await call('GET', `${API}/user/config`)).body).toMatchObject({ model_id: model })
})

it('serves the web build and nothing beside it', async () => {
  expect(await (await fetch(`${gateway.url}/`)).text()).toBe('the app')
  // The slashes are encoded because fetch would resolve a plain "/../" itself. The gateway turns
  // both forms into "/../private.txt" and normalises that to "/private.txt", which the web folder
  // does not hold.
  for (const path of ['/..%2fprivate.txt', '/..%5cprivate.txt']) {
    expect((await fetch(gateway.url + path)).status).toBe(404)
  }
})
