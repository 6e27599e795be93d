import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { getShell, getUserDataDir } from '@main/shell'
import type { CloudAddresses } from '@shared/launch-values'
import { SECOND } from '@shared/time/durations'
import { setCloudLocation } from './addresses'
import { ensureLocalCertificate } from './certificate'
import { superviseLocalService } from './local-service'

export interface StartedCloud {
  /** The keys whose certificates the browser has to accept. */
  trustedKeyHashes: string[]
  /** Settles when the service listens, or is no longer waited for: the application also starts without it. */
  settled: Promise<void>
  stop(): void
}

const PATIENCE_MS = 15 * SECOND

/** Until the service has said where it listens. Nothing answers there, so pages take it for being offline. */
const NOWHERE: CloudAddresses = { apiUrl: 'https://localhost:1', webUrl: 'http://localhost:1' }

/** Starts the service on this computer, unless `QUORVEL_API_URL` names another. */
export function startCloud(namedUrl = process.env.QUORVEL_API_URL): StartedCloud {
  if (namedUrl) {
    const origin = parseOrigin(namedUrl)
    setCloudLocation({ apiUrl: origin, webUrl: origin })
    return { trustedKeyHashes: [], settled: Promise.resolve(), stop: () => {} }
  }

  const dataDir = join(getUserDataDir(), 'cloud')
  const certificate = ensureLocalCertificate(dataDir)
  const secret = randomBytes(32).toString('base64url')
  let settle = () => {}
  const settled = new Promise<void>((resolve) => {
    settle = resolve
    setTimeout(resolve, PATIENCE_MS).unref()
  })
  setCloudLocation(NOWHERE)
  const stop = superviseLocalService({
    program: join(getShell().app.getFolder('application'), 'cloud', 'index.js'),
    dataDir,
    certificate,
    secret,
    onListening(addresses) {
      setCloudLocation({ ...addresses, certificate: certificate.pem, secret })
      settle()
    },
    onDown: settle,
  })
  return { trustedKeyHashes: [certificate.keyHash], settled, stop }
}

function parseOrigin(text: string): string {
  const url = URL.parse(text)
  if (url?.protocol !== 'https:' && url?.protocol !== 'http:') {
    throw new Error(`QUORVEL_API_URL must be an address such as https://example.com, but it is "${text}".`)
  }
  return url.origin
}
