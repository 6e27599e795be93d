import { randomInt } from 'node:crypto'
import { once } from 'node:events'
import type { Server } from 'node:http'
import { errorCode } from '@shared/errors'

/** Longer than a client that is busy leaves a connection idle: a request could be on its way as the service closes it. */
const KEEP_ALIVE_MS = 50_000

/** Below the range from which systems serve outgoing connections, so that a remembered port tends to stay free. */
const FIRST_PORT = 20_000
const LAST_PORT = 32_000
const MAX_TRIES = 50

const PORT_TAKEN = new Set<string | undefined>(['EADDRINUSE', 'EACCES'])
const NO_IPV6 = new Set<string | undefined>(['EADDRNOTAVAIL', 'EAFNOSUPPORT'])

export interface Listener {
  port: number
  close(): Promise<void>
}

/** Listens on this computer only: on the preferred port when it is free, else on another. */
export async function listenOnLoopback(createServer: () => Server, preferredPort?: number): Promise<Listener> {
  let port = preferredPort ?? randomInt(FIRST_PORT, LAST_PORT)
  for (let tries = 1; ; tries++) {
    try {
      return await listenOnBothAddresses(createServer, port)
    } catch (error) {
      if (!PORT_TAKEN.has(errorCode(error)) || tries === MAX_TRIES) throw error
      port = randomInt(FIRST_PORT, LAST_PORT)
    }
  }
}

/** `localhost` means both addresses. A port is no good when a stranger holds it on either. */
async function listenOnBothAddresses(createServer: () => Server, port: number): Promise<Listener> {
  const servers = [await listen(createServer(), port, '127.0.0.1')]
  const close = async () => void (await Promise.all(servers.map(closeAtOnce)))
  try {
    servers.push(await listen(createServer(), port, '::1'))
  } catch (error) {
    if (!NO_IPV6.has(errorCode(error))) {
      await close()
      throw error
    }
  }
  return { port, close }
}

async function listen(server: Server, port: number, host: string): Promise<Server> {
  server.keepAliveTimeout = KEEP_ALIVE_MS
  await once(server.listen(port, host), 'listening')
  return server
}

function closeAtOnce(server: Server): Promise<void> {
  return new Promise((resolve) => {
    server.close(() => resolve())
    server.closeAllConnections()
  })
}
