/** For a computer that reaches the web only through a proxy, as pages do by themselves. */
import { Agent, type RequestOptions } from 'node:https'
import type { Duplex } from 'node:stream'
import { connect } from 'node:tls'
import { getShell } from '@main/shell'
import { connectThroughProxy } from '@node/through-proxy'
import { SECOND } from '@shared/time/durations'
import { isLoopback } from './addresses'
import { findConfiguredProxy } from './configured-proxy'

const CONNECT_TIMEOUT_MS = 30 * SECOND

/** For the `agent` of a request. Undefined where no proxy is set, or not for this address. */
export async function findProxyAgent(address: string | URL): Promise<Agent | undefined> {
  const url = new URL(address)
  if (url.protocol !== 'https:' || isLoopback(url) || isExempt(url.hostname)) return undefined
  const proxy = await findConfiguredProxy(getShell().app.platform)
  return proxy ? new ProxyAgent(proxy) : undefined
}

/** By an entry such as "example.com" or ".example.com", or "*" for all. */
function isExempt(hostname: string): boolean {
  const { no_proxy, NO_PROXY } = process.env
  const entries = (no_proxy || NO_PROXY || '').split(',').map((entry) => entry.trim().replace(/^\*?\./, ''))
  return entries.some((entry) => entry === '*' || (entry && `.${hostname}`.endsWith(`.${entry}`)))
}

class ProxyAgent extends Agent {
  constructor(private readonly proxy: string) {
    super()
  }

  override createConnection(
    { host, port, ca, servername }: RequestOptions,
    callback: (error: Error | null, stream: Duplex) => void = () => {},
  ): undefined {
    const connecting = new AbortController()
    const timer = setTimeout(() => connecting.abort(), CONNECT_TIMEOUT_MS)
    connectThroughProxy(this.proxy, { host: host ?? '', port: Number(port) }, connecting.signal)
      .finally(() => clearTimeout(timer))
      .then(
        (socket) => callback(null, connect({ socket, host: host ?? undefined, ca, servername })),
        (error) => callback(error, undefined as never),
      )
  }
}
