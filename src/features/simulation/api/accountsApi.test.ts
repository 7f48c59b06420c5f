import { SampleAccounts } from '@gateway/simulation/samples'
import { lendCredential, useGateway } from '@test/support/gateway'
import { beforeEach, expect, it } from 'vitest'
import { SimulationAccountsApi as api } from './accountsApi'

const gateway = useGateway({ sampleData: true })
const { id } = SampleAccounts.legacy

beforeEach(() => void lendCredential(gateway))

it.each([
  [() => api.detail('sim_'), '仿真盘账户编号无效'],
  [() => api.remove('sim_a/../quota'), '仿真盘账户编号无效'],
  [() => api.resource(id, '../quota' as never), '仿真盘资源无效'],
  [() => api.control(id, 'pause' as never), '仿真盘操作无效'],
  [() => api.download(id, 'logs' as never), '仿真盘下载资源无效'],
  [() => api.download(id, 'logs/download', {}, () => false), '仿真盘页面已变化，下载已停止'],
])('refuses %s without a request', async (call, message) => {
  await expect(call()).rejects.toThrow(message)
  expect(gateway.requests('*')).toEqual([])
})

it('sends only the known keys that have a value', async () => {
  await api.resource(id, 'orders', { skip: 0, status: '0', symbol: '', count: NaN, token: 'x', lastId: undefined })
  expect(gateway.requests('*')[0].query).toEqual({ skip: '0', status: '0' })
})

it.each([
  ['GET simulation-accounts/:id', { simulationAccountId: 'sim_other' }, () => api.detail(id), '响应不匹配'],
  ['PATCH simulation-accounts/:id', { id: 'sim_other' }, () => api.update(id, { name: 'x' }), '响应不匹配'],
  ['POST simulation-accounts/:id/stop', {}, () => api.control(id, 'stop'), '响应不匹配'],
  ['GET simulation-accounts', '<html>', () => api.list(), '格式有误'],
  ['GET simulation-accounts/:id/funds', [1], () => api.resource(id, 'funds'), '格式有误'],
])('does not take a wrong reply to %s', async (route, reply, call, message) => {
  gateway.faults.answer(route, 200, reply)
  await expect(call()).rejects.toThrow(message)
})

it('fails a call during which another user signed in', async () => {
  const reply = gateway.faults.hold('GET simulation-accounts')
  const listing = api.list()
  await reply.arrived
  lendCredential(gateway, 1002)
  reply.release()
  await expect(listing).rejects.toThrow('账号已切换，请重新读取仿真盘')
})
