/** Who has an account, and which tokens stand for whom. */
import { createHash, randomBytes } from 'node:crypto'
import { Refusal, type PublicCall, type User } from '../core/routes'

/**
 * `computingPower` is the wallet balance in compute units as a plain number; billing converts it
 * to whole ten-thousandths before it subtracts.
 */
export interface Account extends User {
  countryCode: string
  phone: string
  passwordDigest: string
  computingPower: number
}

export const SAMPLE_PASSWORD = 'Passw0rd!'
export const SMS_CODE = '123456'
/**
 * The first id is also the base from which `register` counts, so the ids here should stay
 * consecutive.
 */
export const SampleUsers = [
  { id: 1001, name: '林研究', phone: '13800138000', computingPower: 12_860.5 },
  { id: 1002, name: '周量化', phone: '13800138001', computingPower: 500 },
] as const

export function createAccounts() {
  const passwordDigest = createHash('md5').update(SAMPLE_PASSWORD).digest('hex')
  // The spread gives each account an object of its own, so changes to a balance or a name do not
  // reach the constants.
  const accounts: Account[] = SampleUsers.map(user => ({ ...user, countryCode: '86', image: null, passwordDigest }))
  // A token leads to the account object itself, so a changed name or balance shows at once under
  // every token of that user.
  const tokens = new Map<string, Account>()

  function byId(id: number): Account {
    const account = accounts.find(candidate => candidate.id === id)
    if (!account) throw new Error(`No account ${id}`)
    return account
  }

  /** The account of a call's token. The user id may be missing only while a sign-in is still finding it out. */
  function authenticate({ headers }: PublicCall, { uidOptional = false } = {}): Account {
    const account = tokens.get(headers.authorization ?? '')
    // With account 1001, uid '1001' fits, '1002' does not, and a missing uid fits only where it is
    // optional. An unknown token would turn into the text 'undefined' here, which is why the next
    // line checks the account separately.
    const uidFits = headers.uid === String(account?.id) || (uidOptional && headers.uid === undefined)
    if (!account || !uidFits || headers['zentrafol-auth'] !== '2')
      throw new Refusal(401, '401', '登录已失效，请重新登录')
    return account
  }

  return {
    byId,
    authenticate,
    byPhone: (countryCode: string, phone: string) =>
      accounts.find(account => account.countryCode === countryCode && account.phone === phone),
    // Gives undefined for an unknown token instead of refusing, for callers that must not answer
    // with 401.
    userOfToken: (token: string): User | undefined => tokens.get(token),

    register(countryCode: string, phone: string, passwordDigest: string): Account {
      // Counts on from the samples: with two accounts present the next id is 1001 + 2 = 1003. This
      // stays unique because accounts are never removed, and it must be read before the push.
      const id = SampleUsers[0].id + accounts.length
      const account = {
        id,
        name: `用户${phone.slice(-4)}`,
        image: null,
        countryCode,
        phone,
        passwordDigest,
        computingPower: 0,
      }
      accounts.push(account)
      return account
    },

    issueToken(userId: number): string {
      const token = randomBytes(24).toString('hex')
      // An unknown user makes `byId` throw before anything is stored. Earlier tokens of the user
      // stay valid, so several devices can be signed in.
      tokens.set(token, byId(userId))
      return token
    },

    /** From now on every signed-in call is answered with 401, until somebody signs in anew. */
    revokeTokens: () => tokens.clear(),
  }
}

export type Accounts = ReturnType<typeof createAccounts>
