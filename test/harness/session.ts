import { SAMPLE_PASSWORD, SampleUsers } from '../../gateway/accounts/accounts'
import type { Gateway, GatewayOptions } from '../../gateway/index'

export const SAMPLE_ACCOUNT = { phone: SampleUsers[0].phone, password: SAMPLE_PASSWORD }

/** What every harness can be told. */
export interface StartOptions {
  /** The page to start on, with its query: "pages-sub/next/index?section=files". By default the entry page. */
  route?: string
  /** Starts with the stored session of the sample user (true) or of the sample user with this phone number. */
  signedIn?: boolean | string
  /** Values that are in the app's storage before it starts. */
  storage?: Record<string, unknown>
  /** The device's colour scheme. */
  colorScheme?: 'light' | 'dark'
  /** A gateway prepared by the test or shared with another app. Whoever started it closes it. */
  gateway?: Gateway
  /** For the gateway that the harness starts otherwise. */
  gatewayOptions?: Pick<GatewayOptions, 'agentPaceMs' | 'sampleData'>
}

const STORED_SESSION = {
  web: (session: object) => ({ 'mirt.auth.session': session }),
  weixin: (session: object) => ({ 'mirt.auth.session.real.weapp': { version: 1, platform: 'weapp', session } }),
  native: (session: object) => ({ 'mirt.app.credential': session }),
}

/** What the app finds in its storage when it starts. */
export function initialStorage(platform: keyof typeof STORED_SESSION, gateway: Gateway, options: StartOptions) {
  if (!options.signedIn) return { ...options.storage }
  const session = sessionOf(gateway, options.signedIn === true ? SAMPLE_ACCOUNT.phone : options.signedIn)
  return { ...STORED_SESSION[platform](session), ...options.storage }
}

function sessionOf({ accounts }: Gateway, phone: string) {
  const account = accounts.byPhone('86', phone)
  if (!account) throw new Error(`The gateway has no account for ${phone}`)
  const user = { id: account.id, name: account.name, avatar: account.image }
  return { accessToken: accounts.issueToken(account.id), refreshToken: null, user }
}

/** The framework keeps texts as they are and every other value with its type, on the web and natively. */
export function storedForms(values: Record<string, unknown>) {
  return Object.entries(values).map(([key, data]): [string, string] => [
    key,
    typeof data === 'string' ? data : JSON.stringify({ type: typeof data, data }),
  ])
}
