import { createServer as createHttpServer, type Server } from 'node:http'
import { createServer as createHttpsServer } from 'node:https'
import { join } from 'node:path'
import type { LiveRelay } from '@cloud/areas/live/relay/relay'
import { Faults } from '@cloud/http/faults'
import { type Listener, listenOnLoopback } from '@cloud/http/listen'
import { observeRequests, type SeenRequest } from '@cloud/http/observe'
import { Tokens } from '@cloud/http/tokens'
import { PageAccess } from '@cloud/pages/access'
import { getServiceValue, setServiceValue } from '@cloud/store/service-values'
import { openStore, type Store } from '@cloud/store/store'
import { getRequestListener } from '@hono/node-server'
import type { CloudAddresses } from '@shared/launch-values'
import { createApp, onlyPagesOverHttp } from './app'
import { type BackendOptions, startBackends } from './backends'
import { MIGRATIONS } from './migrations'

export interface CloudServiceOptions extends BackendOptions {
  /** PEM texts. With them the API gets a port of its own and speaks https; without, one http port serves all. */
  certificate?: { cert: string; key: string }
  /** With it, sign-up, the providers' pages and the mailbox open only for whoever knows it. */
  secret?: string
  now?: () => number
  /** Where it listens at its first start, if it can. Later starts keep the port. */
  port?: number
  onRequest?: (request: SeenRequest) => void
}

export interface CloudService {
  addresses: CloudAddresses
  store: Store
  tokens: Tokens
  faults: Faults
  relay: LiveRelay
  stop(): Promise<void>
}

export async function startCloudService(options: CloudServiceOptions): Promise<CloudService> {
  const { dataDir, certificate, secret, now = Date.now, onRequest } = options
  const store = openStore(dataDir, MIGRATIONS, now)
  const tokens = new Tokens(store)
  const faults = new Faults()
  const interceptors = [...(onRequest ? [observeRequests(onRequest)] : []), faults.middleware]
  if (certificate) interceptors.unshift(onlyPagesOverHttp)
  const backends = startBackends(store, options)
  const app = createApp(
    { store, tokens },
    interceptors,
    join(dataDir, 'updates'),
    options.downloads ?? {},
    new PageAccess(secret, now),
    backends,
  )
  const handleRequest = getRequestListener(app.fetch, { overrideGlobalObjects: false })
  const withRelay = (server: Server) => server.on('upgrade', backends.relay.handleUpgrade)
  const listeners: Listener[] = []

  async function listen(portName: 'web_port' | 'api_port', createServer: () => Server): Promise<number> {
    const remembered = Number(getServiceValue(store, portName)) || undefined
    const listener = await listenOnLoopback(createServer, remembered ?? options.port)
    listeners.push(listener)
    if (listener.port !== remembered) setServiceValue(store, portName, String(listener.port))
    return listener.port
  }

  async function stop(): Promise<void> {
    await Promise.all([...listeners.map((listener) => listener.close()), backends.stop()])
    faults.clear()
    store.close()
  }

  try {
    const createWebServer = () =>
      certificate ? createHttpServer(handleRequest) : withRelay(createHttpServer(handleRequest))
    const webUrl = `http://localhost:${await listen('web_port', createWebServer)}`
    const apiUrl = certificate
      ? `https://localhost:${await listen('api_port', () => withRelay(createHttpsServer(certificate, handleRequest)))}`
      : webUrl
    return { addresses: { apiUrl, webUrl }, store, tokens, faults, relay: backends.relay, stop }
  } catch (error) {
    await stop()
    throw error
  }
}
