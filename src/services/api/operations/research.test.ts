/*
 * Runs the operations of factors against a test gateway that gives one fixed reply, and checks
 * what the readers make of it. The first table holds replies that must be refused, the second
 * those that must be completed or put right.
 */
import { lendCredential, useGateway } from '@test/support/gateway'
import { beforeEach, expect, it } from 'vitest'
import { GatewayApi } from '../gatewayApi'

const gateway = useGateway({ sampleData: false })
const { factors } = GatewayApi
// `void` keeps the result from vitest, which would run a returned function as a cleanup after the
// test.
beforeEach(() => void lendCredential(gateway))

// The replies all come with status 200, so the status does not give the failure away. The third
// lacks only `config_revision`, without which an asset is not opened.
it.each<[unknown, () => Promise<unknown>]>([
  ['<html>', () => factors.runDetail('r')],
  [{ factors: 'none' }, () => factors.list()],
  [{ id: 'f', source_revision: 1 }, () => factors.getSource('f')],
  [{}, () => factors.saveSource('f', {})],
  [{ items: 'none' }, () => factors.result('r', 'trades')],
  ['\n<!doctype html>', () => factors.remove('f')],
])('fails with a sentence on the reply %j', async (reply, call) => {
  gateway.faults.answer('*', 200, reply)
  await expect(call()).rejects.toMatchObject({ code: 'INVALID_RESPONSE' })
})

// In the list, the `null` entry is dropped, the count '1' becomes 1, the count 'x' disappears and
// the empty cursor turns into null.
it.each<[unknown, () => Promise<unknown>, unknown]>([
  [{ id: 'other', run_id: 7 }, () => factors.run('f', {}), { id: '7', run_id: '7' }],
  [{ id: 7, status: {}, params: [], metrics: 'x' }, () => factors.runDetail('7'), { id: '7', metrics: 'x' }],
  [{}, () => factors.analyses('f'), { runs: [] }],
  [{}, () => factors.list(), { items: [], next_cursor: null }],
  [{ total: 0 }, () => factors.result('r', 'trades'), { total: 0 }],
  [{ snapshots: [{ run_id: 'r' }] }, () => factors.snapshots('f'), { snapshots: [{ id: 'r', run_id: 'r', name: '' }] }],
  ['ok', () => factors.remove('f'), undefined],
  [
    { factors: [null, { id: 1, title: null }], counts: { all: '1', etf: 'x' }, next_cursor: '' },
    () => factors.list(),
    { items: [{ id: '1', title: '', description: '', market: '' }], counts: { all: 1 }, next_cursor: null },
  ],
  [
    { source_revision: '2', validation: { status: 'invalid', diagnostics: ['坏了'] } },
    () => factors.saveSource('f', {}),
    { source_revision: 2, validation: { status: 'invalid', diagnostics: [{ message: '坏了' }] } },
  ],
])('puts the reply %j in order', async (reply, call, record) => {
  gateway.faults.answer('*', 200, reply)
  expect(await call()).toEqual(record)
})
