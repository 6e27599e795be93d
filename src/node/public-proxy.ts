import type { LookupAddress } from 'node:dns'
import { lookup } from 'node:dns/promises'
import { once } from 'node:events'
import { createServer, request } from 'node:http'
import { type AddressInfo, connect, type Socket } from 'node:net'
import { AppError } from '@shared/errors'
import { isInPrivateNetwork, PrivateAddressError } from './private-address'
import { connectThroughProxy } from './through-proxy'

interface PublicProxy {
  url: string
  /** Fires, with the error to report, when the program asked for the local network or received too much. */
  broken: AbortSignal
  stop(): void
}

export interface PublicProxyOptions {
  maxBytes?: number
  /** The HTTP or SOCKS proxy that everything goes through, for a computer that reaches the web only by that. */
  upstream?: string | null
  isPrivate?: typeof isInPrivateNetwork
}

/**
 * An HTTP proxy for a program that follows a stranger's link. It checks the very address that it connects to, so neither
 * a redirect nor a name that resolves differently the second time leads into the local network.
 */
export async function startPublicProxy({
  maxBytes = Infinity,
  upstream,
  isPrivate = isInPrivateNetwork,
}: PublicProxyOptions = {}): Promise<PublicProxy> {
  const controller = new AbortController()
  const { signal } = controller
  let receivedBytes = 0

  async function open(host: string, port: string): Promise<Socket> {
    const name = host.replace(/^\[|\]$/g, '')
    const addresses = await lookup(name, { all: true })
    if (addresses.some(isPrivate)) controller.abort(new PrivateAddressError())
    signal.throwIfAborted()
    const options = { host: name, port: Number(port), signal, autoSelectFamily: true }
    const socket = upstream
      ? await connectThroughProxy(upstream, { host: addressForProxy(addresses), port: Number(port) }, signal)
      : connect({ ...options, lookup: (_name, _options, done) => done(null, addresses) })
    // Whoever uses the socket hears of its errors too, but perhaps not of the first one.
    socket.on('error', () => {})
    if (socket.connecting) await once(socket, 'connect')
    return socket.on('data', ({ length }) => {
      receivedBytes += length
      if (receivedBytes > maxBytes) controller.abort(new AppError('TOO_LARGE', 'What this link leads to is too large'))
    })
  }

  const server = createServer(async (incoming, reply) => {
    const refuse = () => (reply.headersSent ? reply.destroy() : reply.writeHead(502).end())
    try {
      const { hostname, port, pathname, search } = new URL(incoming.url ?? '')
      const socket = await open(hostname, port || '80')
      const { connection: _, 'proxy-connection': __, ...headers } = incoming.headers
      const options = { method: incoming.method, path: pathname + search, headers, createConnection: () => socket }
      const outgoing = request(options, (answer) => {
        reply.writeHead(answer.statusCode ?? 502, answer.headers)
        answer.on('error', refuse).pipe(reply)
      })
      reply.on('close', () => outgoing.destroy())
      incoming.pipe(outgoing.on('error', refuse))
    } catch {
      refuse()
    }
  })

  server.on('connect', async ({ url = '' }, client: Socket) => {
    client.on('error', () => client.destroy())
    try {
      const { hostname, port } = new URL(`https://${url}`)
      const socket = await open(hostname, port || '443')
      client.write('HTTP/1.1 200 Connection established\r\n\r\n')
      client.on('close', () => socket.destroy())
      socket.on('close', () => client.end())
      client.pipe(socket).pipe(client)
    } catch {
      client.end('HTTP/1.1 502 Bad Gateway\r\n\r\n')
    }
  })

  await once(server.listen(0, '127.0.0.1'), 'listening')
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    broken: signal,
    stop() {
      server.close().closeAllConnections()
      controller.abort()
    },
  }
}

/** Not the name: the proxy might resolve it to another address than the one that was checked. */
function addressForProxy(addresses: LookupAddress[]): string {
  // Few proxies reach IPv6.
  const [first] = addresses.toSorted((a, b) => a.family - b.family)
  if (!first) throw new AppError('NO_ADDRESS', 'The name has no address')
  return first.address
}
