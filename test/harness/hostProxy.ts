import { once } from 'node:events'
import { connect, createServer, type AddressInfo, type Socket } from 'node:net'
import { TEST_HOST } from './builds'

const NO_AUTHENTICATION = Buffer.from([5, 0])
const HOST_NAME_OFFSET = 5
const answer = (status: number) => Buffer.from([5, status, 0, 1, 0, 0, 0, 0, 0, 0])
const GRANTED = answer(0)
const HOST_UNREACHABLE = answer(4)

/**
 * A SOCKS 5 proxy that leads the test host to one port and knows no other host. A browser's host rules hold for all
 * its contexts, but each context may have its own proxy: so apps with different gateways can share a browser.
 */
export async function startHostProxy(gatewayPort: number) {
  const clients = new Set<Socket>()

  function relay(client: Socket, request: Buffer) {
    const host = request.toString('latin1', HOST_NAME_OFFSET, HOST_NAME_OFFSET + request[HOST_NAME_OFFSET - 1])
    if (host !== TEST_HOST) return void client.end(HOST_UNREACHABLE)

    const gateway = connect({ port: gatewayPort, host: '127.0.0.1', noDelay: true }, () => {
      client.write(GRANTED)
      client.pipe(gateway).pipe(client)
    })
    gateway.on('error', () => client.destroy())
    client.on('close', () => gateway.destroy())
  }

  const server = createServer({ noDelay: true }, client => {
    clients.add(client)
    client.on('close', () => clients.delete(client))
    client.on('error', () => client.destroy())
    client.once('data', () => {
      client.write(NO_AUTHENTICATION)
      client.once('data', request => relay(client, request))
    })
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')

  return {
    url: `socks5://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close() {
      server.close()
      clients.forEach(client => client.destroy())
    },
  }
}
