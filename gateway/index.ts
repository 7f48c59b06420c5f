/** The local gateway: answers as the remote services do, from memory, on loopback only. */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { createAccounts } from './accounts/accounts'
import { serveAccountService } from './accounts/accountService'
import { createAppUpdate } from './appUpdate'
import { createConversation } from './conversation'
import { createFaults, matches, type LoggedRequest, type Match } from './core/faults'
import { createRouter } from './core/router'
import { serveApi } from './core/serveApi'
import { serveWeb } from './core/serveWeb'
import { createNotifications } from './notifications'
import { createRealtime } from './realtime'
import { createResearch } from './research'
import { createSettings } from './settings'

export interface GatewayOptions {
  /** By default any free one. */
  port?: number
  /** The folder of a web build to serve beside the API. */
  webRoot?: string
  /** The pause between two events of the scripted agent; 0 is as fast as possible. */
  agentPaceMs?: number
  /** Whether the sample users start with conversations and notifications. */
  sampleData?: boolean
}

const SERVICE_PATH = /^\/(velmoApi|zentrafol)\//

export async function startGateway({ port = 0, webRoot, agentPaceMs = 0, sampleData = true }: GatewayOptions = {}) {
  const accounts = createAccounts()
  const routes = createRouter(accounts.authenticate)
  const faults = createFaults()
  const log: LoggedRequest[] = []
  const answerApi = serveApi(routes, faults, log)

  const server = createServer((request, response) => {
    const url = new URL(`http://gateway${request.url}`)
    const isWeb = webRoot !== undefined && !SERVICE_PATH.test(url.pathname)
    const answered = isWeb ? serveWeb(webRoot, url.pathname, response) : answerApi(request, response, url)
    // Only a caller that went away in the middle of its request gets here.
    answered.catch(() => response.destroy())
  })

  serveAccountService(routes, accounts)
  const realtime = createRealtime({ routes, server, accounts })
  const settings = createSettings({ routes })
  const research = createResearch({ routes, realtime })
  const conversation = createConversation({ routes, realtime, research, agentPaceMs, sampleData })
  const notifications = createNotifications({ routes, sampleData })
  const appUpdate = createAppUpdate({ routes })

  await once(server.listen(port, '127.0.0.1'), 'listening')
  const address = server.address() as AddressInfo

  return {
    port: address.port,
    url: `http://127.0.0.1:${address.port}`,
    accounts,
    realtime,
    settings,
    research,
    conversation,
    notifications,
    appUpdate,
    faults,
    /** Every call to the services so far, in order of arrival. */
    log,
    requests: (match: Match) => log.filter(request => matches(match, request)),

    async close(): Promise<void> {
      conversation.close()
      realtime.close()
      const closed = new Promise(resolve => server.close(resolve))
      server.closeAllConnections()
      await closed
    },
  }
}

export type Gateway = Awaited<ReturnType<typeof startGateway>>
