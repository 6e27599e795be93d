import { once } from 'node:events'
import { connect, isIPv4, type Socket } from 'node:net'
import { AppError } from '@shared/errors'

const CONNECT = 1
const [IPV4, NAME] = [1, 3]
const [NO_LOGIN, PASSWORD] = [0, 2]

/** Where the proxy is to connect to. It resolves a name itself. */
export interface ProxyTarget {
  host: string
  port: number
}

/** Connects through the SOCKS proxy that the address names, as in "socks5://name:password@host:1080". */
export async function connectThroughSocks(proxy: URL, target: ProxyTarget, signal: AbortSignal): Promise<Socket> {
  const proxyHost = proxy.hostname.replace(/^\[|\]$/g, '')
  const socket = connect({ host: proxyHost, port: Number(proxy.port || 1080), signal }).on('error', () => {})
  try {
    await once(socket, 'connect')
    if (/^socks4a?:$/.test(proxy.protocol)) await connectByVersion4(socket, target)
    else await connectByVersion5(socket, target, proxy)
    return socket
  } catch (error) {
    socket.destroy()
    throw error
  }
}

async function connectByVersion4(socket: Socket, { host, port }: ProxyTarget) {
  // A name follows an address that cannot be one.
  const target = isIPv4(host) ? [...ipv4Bytes(host), 0] : [0, 0, 0, 1, 0, ...Buffer.from(host), 0]
  socket.write(Buffer.from([4, CONNECT, ...portBytes(port), ...target]))
  const [, status] = await receive(socket, 8)
  if (status !== 90) throw refused(status)
}

async function connectByVersion5(socket: Socket, { host, port }: ProxyTarget, proxy: URL) {
  const [name, password] = [proxy.username, proxy.password].map((text) => Buffer.from(decodeURIComponent(text)))
  const logins = name?.length ? [NO_LOGIN, PASSWORD] : [NO_LOGIN]
  socket.write(Buffer.from([5, logins.length, ...logins]))
  const [, login] = await receive(socket, 2)
  if (login === PASSWORD && name && password) {
    socket.write(Buffer.from([1, name.length, ...name, password.length, ...password]))
    const [, status] = await receive(socket, 2)
    if (status !== 0) throw refused('wrong name or password')
  } else if (login !== NO_LOGIN) {
    throw refused('it asks for a login')
  }
  // An IPv6 address goes as a name, which saves writing it out in bytes: the proxy resolves it to itself.
  const target = isIPv4(host) ? [IPV4, ...ipv4Bytes(host)] : [NAME, host.length, ...Buffer.from(host)]
  socket.write(Buffer.from([5, CONNECT, 0, ...target, ...portBytes(port)]))
  const [, status, , kind] = await receive(socket, 4)
  if (status !== 0) throw refused(status)
  // The address that the proxy connects from, which is of no use here.
  const length = kind === IPV4 ? 4 : kind === NAME ? (await receive(socket, 1))[0] : 16
  await receive(socket, (length ?? 0) + 2)
}

/** What comes after these bytes stays in the socket. */
function receive(socket: Socket, byteCount: number): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    const read = () => {
      const bytes: Buffer | null = socket.read(byteCount)
      if (!bytes) return
      socket.off('readable', read).off('close', fail)
      resolve(bytes)
    }
    const fail = () => reject(refused('it hung up'))
    socket.on('readable', read).on('close', fail)
  })
}

function ipv4Bytes(address: string): number[] {
  return address.split('.').map(Number)
}

function portBytes(port: number): number[] {
  return [port >> 8, port & 255]
}

function refused(reason: string | number | undefined): AppError {
  return new AppError('PROXY_REFUSED', `The proxy refused the connection: ${reason}`)
}
