import { once } from 'node:events'
import { createServer, type AddressInfo } from 'node:net'

/** The preferred port on loopback, or any other when it is taken. */
export async function freePort(preferred: number) {
  const server = createServer()
  try {
    await once(server.listen(preferred, '127.0.0.1'), 'listening')
  } catch {
    await once(server.listen(0, '127.0.0.1'), 'listening')
  }
  const { port } = server.address() as AddressInfo
  await once(server.close(), 'close')
  return port
}
