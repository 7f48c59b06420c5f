/** Every call about the user's paper-trading accounts. No cache, no retry. */
import { downloadFile } from '@/features/conversation/transfer/downloads'
import { currentAuthorization } from '@/features/conversation/transfer/workspaceTransfer'
import { apiRequest, resolveRequestUrl, type RequestOptions } from '@/services/api/http'
import { malformed, recordOf } from '@/services/api/listReply'
import type { Query } from '@/services/api/operations/calls'
import { buildQueryString } from '@/services/api/requestUrl'
import { objectOrEmpty, ownValue, type UnknownRecord } from '@/utils/values'
import {
  readAccount,
  readAccountPage,
  readQuota,
  type AccountWriteReply,
  type SimulationAccountCreateRequest,
  type SimulationAccountUpdate,
} from './records'

const ACCOUNTS_PATH = '/api/simulation-accounts'
const ACCOUNT_ID = /^sim_[a-zA-Z0-9_-]{1,100}$/

const SimulationResourceNames = [
  'funds',
  'positions',
  'orders',
  'active-orders',
  'trades',
  'trades/summary',
  'logs',
  'performance',
  'performance/calendar',
  'performance/attribution',
  'performance/trade-quality',
  'performance/execution-quality',
  'curves/daily',
  'curves/minute',
  'reports/daily',
  'risk/unit-net',
  'risk/max-drawdown',
  'risk/volatility',
  'risk/margin',
  'risk/market-value',
] as const

const SimulationQueryKeys =
  'scope skip count symbol status lastId levels content startDate endDate range pageNo pageSize month'.split(' ')

const SimulationDownloads = {
  'logs/download': 'simulation-logs.txt',
  'reports/daily/download': 'simulation-daily-report.xlsx',
}

const ControlActions = ['start', 'stop', 'restart'] as const

export type SimulationResourceName = (typeof SimulationResourceNames)[number]
export type SimulationDownload = keyof typeof SimulationDownloads
export type ControlAction = (typeof ControlActions)[number]

const mismatch = () => new Error('仿真盘账户响应不匹配')

function simulationQuery(query: Query = {}): string {
  const entries = Object.entries(query).filter(
    ([key, value]) =>
      SimulationQueryKeys.includes(key) &&
      (typeof value === 'string' || typeof value === 'boolean' || Number.isFinite(value)),
  )
  const text = buildQueryString(Object.fromEntries(entries))
  return text && `?${text}`
}

/** The id may come from a link. The pattern leaves nothing in it that a path would have to encode. */
function simulationAccountPath(id: string): string {
  if (!ACCOUNT_ID.test(id)) throw new Error('仿真盘账户编号无效')
  return `${ACCOUNTS_PATH}/${id}`
}

function simulationResourcePath(id: string, name: string, query?: Query): string {
  return `${simulationAccountPath(id)}/${name}${simulationQuery(query)}`
}

function assertSameAccount(authorization: string): void {
  if (currentAuthorization() !== authorization) throw new Error('账号已切换，请重新读取仿真盘')
}

/** A change of user replaces the outcome, be it a reply or a failure. */
function simulationRequest(path: string, options?: RequestOptions): Promise<unknown> {
  const authorization = currentAuthorization()
  return apiRequest(path, options).finally(() => assertSameAccount(authorization))
}

function checkAccountReply(reply: unknown, expectedId?: string): AccountWriteReply {
  const { id, rename_failed } = objectOrEmpty(reply)
  if (typeof id !== 'string' || !ACCOUNT_ID.test(id) || id !== (expectedId ?? id)) throw mismatch()
  return { id, rename_failed: rename_failed === true }
}

export const SimulationAccountsApi = {
  async list(pageNo = 1, pageSize = 50) {
    return readAccountPage(await simulationRequest(ACCOUNTS_PATH + simulationQuery({ pageNo, pageSize })))
  },

  async quota() {
    const quota = readQuota(await simulationRequest(`${ACCOUNTS_PATH}/quota`))
    if (!quota) throw malformed()
    return quota
  },

  async detail(id: string) {
    const account = readAccount(await simulationRequest(simulationAccountPath(id)))
    if (account.simulationAccountId !== id) throw mismatch()
    return account
  },

  async resource(id: string, name: SimulationResourceName, query?: Query): Promise<UnknownRecord> {
    if (!SimulationResourceNames.includes(name)) throw new Error('仿真盘资源无效')
    // An account that has never run may answer with no body at all.
    return recordOf((await simulationRequest(simulationResourcePath(id, name, query))) || {})
  },

  async create(data: SimulationAccountCreateRequest) {
    return checkAccountReply(await simulationRequest(ACCOUNTS_PATH, { method: 'POST', data }))
  },

  async update(id: string, data: SimulationAccountUpdate) {
    return checkAccountReply(await simulationRequest(simulationAccountPath(id), { method: 'PATCH', data }), id)
  },

  async control(id: string, action: ControlAction) {
    if (!ControlActions.includes(action)) throw new Error('仿真盘操作无效')
    return checkAccountReply(await simulationRequest(simulationResourcePath(id, action), { method: 'POST' }), id)
  },

  async remove(id: string) {
    return checkAccountReply(await simulationRequest(simulationAccountPath(id), { method: 'DELETE' }), id)
  },

  async download(id: string, resource: SimulationDownload, query?: Query, stillWanted = () => true): Promise<void> {
    const fileName = ownValue(SimulationDownloads, resource)
    if (!fileName) throw new Error('仿真盘下载资源无效')
    const url = resolveRequestUrl(simulationResourcePath(id, resource, query))
    const authorization = currentAuthorization()

    function checkpoint() {
      assertSameAccount(authorization)
      if (!stillWanted()) throw new Error('仿真盘页面已变化，下载已停止')
    }

    await downloadFile(url, fileName, checkpoint)
    checkpoint()
  },
}
