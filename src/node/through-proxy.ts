import { once } from 'node:events'
import { type IncomingMessage, request } from 'node:http'
import { isIPv6, type Socket } from 'node:net'
import { addAbortSignal } from 'node:stream'
import { AppError } from '@shared/errors'
import { connectThroughSocks, type ProxyTarget } from './socks'

/** Connects through an HTTP or SOCKS proxy. The signal ends the connection too. */
export function connectThroughProxy(proxyUrl: string, target: ProxyTarget, signal: AbortSignal): Promise<Socket> {
  const proxy = new URL(proxyUrl)
  const connect = proxy.protocol.startsWith('socks') ? connectThroughSocks : connectThroughHttp
  return connect(proxy, target, signal)
}

async function connectThroughHttp(proxy: URL, target: ProxyTarget, signal: AbortSignal): Promise<Socket> {
  const { hostname, port, username, password } = proxy
  const path = `${isIPv6(target.host) ? `[${target.host}]` : target.host}:${target.port}`
  const credentials = Buffer.from(`${decodeURIComponent(username)}:${decodeURIComponent(password)}`).toString('base64')
  const headers = { Host: path, ...(username && { 'Proxy-Authorization': `Basic ${credentials}` }) }
  const host = hostname.replace(/^\[|\]$/g, '')
  const options = { host, port: port || '80', method: 'CONNECT', path, headers, signal }
  const [{ statusCode }, socket] = (await once(request(options).end(), 'connect')) as [IncomingMessage, Socket]
  if (statusCode === 200) return addAbortSignal(signal, socket)
  socket.destroy()
  throw new AppError('PROXY_REFUSED', `The proxy refused the connection: ${statusCode}`)
}
