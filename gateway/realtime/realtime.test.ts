import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, it, onTestFinished } from 'vitest'
import { WebSocket } from 'ws'
import { API_PREFIX, type Call, type Handler } from '../core/routes'
import { createRealtime } from './index'

const user = { id: 1001, name: '林研究', image: null }

async function startRealtime() {
  let answerTicket: Handler<Call>
  const server = createServer()
  const realtime = createRealtime({
    server,
    routes: { add: (_method, _path, handler) => (answerTicket = handler), addPublic() {} },
    accounts: { userOfToken: token => (token === 'valid' ? user : undefined) },
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => {
    realtime.close()
    server.close()
  })

  function ticketFor(authorization: string): string {
    const call = { user, headers: { authorization }, params: {}, query: new URLSearchParams(), body: undefined }
    return (answerTicket(call) as { ticket: string }).ticket
  }

  function dial(ticket = ticketFor('valid')) {
    const { port } = server.address() as AddressInfo
    const socket = new WebSocket(`ws://127.0.0.1:${port}${API_PREFIX}mobile/ws`, [
      'mirt-mobile-v2',
      `mirt-ticket.${ticket}`,
    ])
    const frames: unknown[] = []
    socket.on('message', data => frames.push(JSON.parse(String(data))))
    return { socket, frames, send: (command: object) => socket.send(JSON.stringify(command)) }
  }

  return { realtime, ticketFor, dial }
}

it('takes a ticket once', async () => {
  const { ticketFor, dial } = await startRealtime()
  const ticket = ticketFor('valid')
  await once(dial(ticket).socket, 'open')
  await expect(once(dial(ticket).socket, 'open')).rejects.toThrow('401')
})

it('closes with 4401 when the sign-in behind a ticket has ended', async () => {
  const { ticketFor, dial } = await startRealtime()
  const { socket, frames } = dial(ticketFor('revoked'))
  const [code] = await once(socket, 'close')
  expect([code, frames]).toEqual([4401, []])
})

it('ends a subscription when it is restarted and when its socket is cut', async () => {
  const { realtime, dial } = await startRealtime()
  const history: string[] = []
  realtime.serve('factor-tuning', ({ user, id, cursor }) => {
    history.push(`${user.id} follows ${id} from ${cursor}`)
    return () => history.push(`released ${cursor}`)
  })
  const { socket, send } = dial()
  await once(socket, 'open')
  for (const cursor of ['c1', 'c2']) send({ type: 'subscribe', channel: 'factor-tuning:t', cursor })
  await expect.poll(() => realtime.commands.length).toBe(2)
  realtime.cutAll()

  expect(history).toEqual(['1001 follows t from c1', 'released c1', '1001 follows t from c2', 'released c2'])
  expect((await once(socket, 'close'))[0]).toBe(1006)
})

it('can stay silent, and speak again', async () => {
  const { realtime, dial } = await startRealtime()
  realtime.withholdHello()
  realtime.withholdPongs()
  const { socket, frames, send } = dial()
  await once(socket, 'open')
  send({ type: 'ping' })
  await expect.poll(() => realtime.commands.length).toBe(1)

  realtime.sendRaw({ type: 'marker' })
  realtime.clearDisturbances()
  send({ type: 'ping' })
  await expect.poll(() => frames).toEqual([{ type: 'marker' }, { type: 'pong' }])
})
