import { startGateway, type Gateway, type GatewayOptions } from '@gateway/index'
import { afterEach, beforeEach } from 'vitest'
import { credentialProvider } from '@/services/api/authGates'
import { routeTestHost } from './fakePlatform'

/** A fresh gateway for each test of the file, which the app's calls reach. Use it inside tests and hooks only. */
export function useGateway(options: GatewayOptions = {}): Gateway {
  const current = {} as Gateway
  beforeEach(async () => {
    Object.assign(current, await startGateway(options))
    routeTestHost(current.port)
  })
  afterEach(async () => {
    routeTestHost(undefined)
    credentialProvider.current = null
    await current.close()
  })
  return current
}

/** A session as a sign-in would leave it in storage. */
export function sessionFor(gateway: Gateway, userId = 1001) {
  const { id, name, image } = gateway.accounts.byId(userId)
  return { accessToken: gateway.accounts.issueToken(id), refreshToken: null, user: { id, name, avatar: image } }
}

/** Lends the request layer a user's credential, for tests that have no auth store. Returns the token. */
export function lendCredential(gateway: Gateway, userId = 1001): string {
  const token = gateway.accounts.issueToken(userId)
  credentialProvider.current = () => ({ token, userId: String(userId), locale: 'zh-CN' })
  return token
}
