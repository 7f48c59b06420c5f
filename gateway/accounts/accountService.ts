/** The account service: sign-in, registration, the user record and the wallet. It refuses inside a 200 reply. */
import { randomUUID } from 'node:crypto'
import { fieldsOf, invalid, textField, type Fields } from '../core/body'
import { Bytes, type Handler, type Method, type PublicCall, type Routes } from '../core/routes'
import { SMS_CODE, type Account, type Accounts } from './accounts'

const DIGITS = /^\d+$/
/**
 * The form of an MD5 digest in lower-case hex, as the sample accounts store it. A password in
 * plain text does not fit.
 */
const DIGEST = /^[0-9a-f]{32}$/
const BEGINNER_REWARD = 500
const TOP_UP_PAGE = '<!doctype html><meta charset="utf-8"><title>算力充值</title><p>本地网关不提供充值。</p>'

/**
 * A refusal that `add` turns into an ordinary reply with this code. Errors of other classes pass
 * through `add` unchanged.
 */
class Declined extends Error {
  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message)
  }
}

/**
 * The open captcha challenges and the list of rewarded users live in this closure, so they last as
 * long as the process and are not shared between two calls.
 */
export function serveAccountService(routes: Routes, accounts: Accounts): void {
  const challenges = new Map<string, string>()
  const rewarded = new Set<number>()

  // The handler is called without await, so a Declined must be thrown synchronously to be caught
  // here. A handler that returns nothing sends null as data, while a false result is kept as
  // false.
  function add(method: Method, path: string, handler: Handler<PublicCall>): void {
    routes.addPublic(method, `/velmoApi/${path}`, call => {
      try {
        return { code: '200', message: 'success', data: handler(call) ?? null }
      } catch (error) {
        if (error instanceof Declined) return { code: error.code, message: error.message, data: null }
        throw error
      }
    })
  }

  // The password sign-in sends the number as `phone`, the other calls as `phoneNumber`, hence the
  // parameter.
  function findAccount(fields: Fields, phoneField = 'phoneNumber'): Account | undefined {
    return accounts.byPhone(textField(fields, 'countryCode', DIGITS), textField(fields, phoneField, DIGITS))
  }

  function checkSmsCode(fields: Fields): void {
    if (textField(fields, 'code') !== SMS_CODE) throw new Declined('1003', '验证码错误')
  }

  // The code is checked before the account is looked up, so a wrong code gives 1003 whether or not
  // the number is registered.
  function accountProvenBySms(fields: Fields): Account {
    checkSmsCode(fields)
    const account = findAccount(fields)
    if (!account) throw new Declined('1002', '该手机号尚未注册')
    return account
  }

  add('POST', 'login/pw', ({ body }) => {
    const fields = fieldsOf(body)
    const account = findAccount(fields, 'phone')
    // For an unknown number the left side is undefined and matches no digest, so it gets the same
    // 1001 as a wrong password.
    if (account?.passwordDigest !== textField(fields, 'password', DIGEST)) throw new Declined('1001', '账号或密码错误')
    return accounts.issueToken(account.id)
  })

  add('POST', 'login/loginByPhone', ({ body }) => ({
    token: accounts.issueToken(accountProvenBySms(fieldsOf(body)).id),
  }))

  add('POST', 'login/registerByPhone', ({ body }) => {
    const fields = fieldsOf(body)
    checkSmsCode(fields)
    if (findAccount(fields)) throw new Declined('1004', '该手机号已注册')
    const account = accounts.register(
      textField(fields, 'countryCode'),
      textField(fields, 'phoneNumber'),
      textField(fields, 'password', DIGEST),
    )
    return { token: accounts.issueToken(account.id) }
  })

  add('POST', 'login/password/recover', ({ body }) => {
    const fields = fieldsOf(body)
    // The left side is evaluated first, so the SMS code and the account are checked before the new
    // digest is read.
    accountProvenBySms(fields).passwordDigest = textField(fields, 'password', DIGEST)
  })

  // The query pairs become a plain object so that the same lookup serves both body and query.
  add('GET', 'login/isNewUser', ({ query }) => !findAccount(Object.fromEntries(query)))

  // The reply already contains the answer: the client returns challengeId as `uid` and
  // verificationCode as `captcha` when it asks for an SMS.
  add('GET', 'login/slideCaptcha', () => {
    const challenge = { challengeId: randomUUID(), verificationCode: randomUUID() }
    challenges.set(challenge.challengeId, challenge.verificationCode)
    return challenge
  })

  add('POST', 'sms/send', ({ body }) => {
    const fields = fieldsOf(body)
    textField(fields, 'countryCode', DIGITS)
    textField(fields, 'phoneNumber', DIGITS)
    textField(fields, 'type', /^(LOGIN_REGISTER|FORGOT_PASSWORD)$/)
    const challengeId = textField(fields, 'uid')
    // An unknown or used id yields undefined, which equals no text. Deleting the entry after a
    // match lets each challenge pay for one request only. No message goes out, since the accepted
    // code is the constant SMS_CODE.
    if (challenges.get(challengeId) !== textField(fields, 'captcha'))
      throw new Declined('1005', '安全验证已失效，请重试')
    challenges.delete(challengeId)
  })

  add('GET', 'user/info', call => {
    const { id, name, image } = accounts.authenticate(call, { uidOptional: true })
    return { id, username: name, image }
  })

  add('POST', 'user/info/updateField', call => {
    const account = accounts.authenticate(call)
    const fields = fieldsOf(call.body)
    // The name is the one field that can be changed here; the client calls it `username`, the
    // account stores it as `name`.
    if (fields.field !== 'username') throw invalid('field')
    account.name = textField(fields, 'value', /\S/)
  })

  add('GET', 'userTask/startup', call => {
    // Declined, never 401: that would sign the new user out.
    const user = accounts.userOfToken(call.headers.authorization ?? '')
    // The reward is paid once per user: a new account goes from 0 to 500, and a second request
    // gets 1006.
    if (!user || call.query.get('taskId') !== '1' || rewarded.has(user.id)) throw new Declined('1006', '任务不可领取')
    rewarded.add(user.id)
    accounts.byId(user.id).computingPower += BEGINNER_REWARD
  })

  add('GET', 'userWallet/myWallet', call => ({ computingPower: accounts.authenticate(call).computingPower, acorn: 0 }))

  routes.addPublic('GET', '/zentrafol/pay', () => new Bytes('text/html; charset=utf-8', TOP_UP_PAGE))
}
