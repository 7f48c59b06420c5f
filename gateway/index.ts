/** The local gateway: answers as the remote services do, from memory, on loopback only. */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { createAccounts } from './accounts/accounts'
import { serveAccountService } from './accounts/accountService'
import { createAppUpdate } from './appUpdate'
import { createBilling } from './billing'
import { createConversation } from './conversation'
import { createFaults, matches, type LoggedRequest, type Match } from './core/faults'
import { createRouter } from './core/router'
import { serveApi } from './core/serveApi'
import { serveWeb } from './core/serveWeb'
import { createMarket } from './market'
import { createNotifications } from './notifications'
import { serveInstruments } from './prices/instrumentRoutes'
import { createRealtime } from './realtime'
import { createResearch } from './research'
import { createSandbox } from './sandbox'
import { createSchedules } from './schedules'
import { createSettings } from './settings'
import { createSimulation } from './simulation'
import { createWorkspace } from './workspace'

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

const SERVICE_PATH = /^\/(velmoApi|zentrafol|mirt)\//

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
  const research = createResearch({ routes, realtime, agentPaceMs, sampleData })
  const workspace = createWorkspace({ routes, research })
  const conversation = createConversation({ routes, realtime, research, workspace, agentPaceMs, sampleData })
  const notifications = createNotifications({ routes })
  const billing = createBilling({ routes, accounts, conversation, notifications, sampleData })
  research.onBill(billing.charge)
  serveInstruments(routes)
  const market = createMarket({ routes, server })
  const schedules = createSchedules({ routes, conversation, sampleData })
  const simulation = createSimulation({ routes, research, sampleData })
  // After the sample conversations, whose runs lie in the past.
  const sandbox = createSandbox({ routes, conversation, workspace, billing })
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
    workspace,
    conversation,
    notifications,
    billing,
    market,
    schedules,
    simulation,
    sandbox,
    appUpdate,
    faults,
    /** Every call to the services so far, in order of arrival. */
    log,
    requests: (match: Match) => log.filter(request => matches(match, request)),

    async close(): Promise<void> {
      market.close()
      schedules.close()
      sandbox.close()
      conversation.close()
      research.close()
      realtime.close()
      const closed = new Promise(resolve => server.close(resolve))
      server.closeAllConnections()
      await closed
    },
  }
}

export type Gateway = Awaited<ReturnType<typeof startGateway>>
