import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { getShell, getUserDataDir } from '@main/shell'
import { createLogger } from '@node/log'
import { deferred } from '@shared/deferred'
import type { CloudAddresses } from '@shared/launch-values'
import { SECOND } from '@shared/time/durations'
import { setCloudLocation } from './addresses'
import { ensureLocalCertificate } from './certificate'
import { superviseLocalService } from './local-service'
import type { CloudProblem } from './problem-notice'

export interface StartedCloud {
  /** The keys whose certificates the browser has to accept. */
  trustedKeyHashes: string[]
  /** Settles when the service listens, or is no longer waited for: the application also starts without it. */
  settled: Promise<void>
  /** Resolves with the first problem that the person has to be told of; never, if there is none. */
  problem: Promise<CloudProblem>
  stop(): Promise<void>
}

const log = createLogger('Cloud')

const PATIENCE_MS = 15 * SECOND
const FAILED_STARTS_TO_REPORT = 3

/** Until the service has said where it listens. Nothing answers there, so pages take it for being offline. */
const NOWHERE: CloudAddresses = { apiUrl: 'https://localhost:1', webUrl: 'http://localhost:1' }

/** Starts the service on this computer, unless `QUORVEL_API_URL` names another. */
export function startCloud(namedUrl = process.env.QUORVEL_API_URL): StartedCloud {
  if (namedUrl) {
    const origin = parseOrigin(namedUrl)
    setCloudLocation({ apiUrl: origin, webUrl: origin })
    return withoutService(new Promise(() => {}))
  }

  const dataDir = join(getUserDataDir(), 'cloud')
  setCloudLocation(NOWHERE)
  try {
    return startLocalService(dataDir)
  } catch (error) {
    log.error('the service cannot use its folder:', error)
    return withoutService(Promise.resolve({ kind: 'unavailable', dataDir }))
  }
}

function withoutService(problem: Promise<CloudProblem>): StartedCloud {
  return { trustedKeyHashes: [], settled: Promise.resolve(), problem, stop: async () => {} }
}

function startLocalService(dataDir: string): StartedCloud {
  const certificate = ensureLocalCertificate(dataDir)
  const secret = randomBytes(32).toString('base64url')
  const { promise: problem, resolve: report } = deferred<CloudProblem>()
  const { promise: settled, resolve: settle } = deferred()
  setTimeout(settle, PATIENCE_MS).unref()
  const stop = superviseLocalService({
    program: join(getShell().app.getFolder('application'), 'cloud', 'index.js'),
    dataDir,
    certificate,
    secret,
    onListening(addresses) {
      setCloudLocation({ ...addresses, certificate: certificate.pem, secret, dataDir })
      settle()
    },
    onRepaired: ({ isComplete }) => report({ kind: isComplete ? 'repaired' : 'repaired-in-part', dataDir }),
    onNewerData: () => report({ kind: 'newer-data', dataDir }),
    onDown(failedStarts) {
      settle()
      if (failedStarts >= FAILED_STARTS_TO_REPORT) report({ kind: 'unavailable', dataDir })
    },
  })
  return { trustedKeyHashes: [certificate.keyHash], settled, problem, stop }
}

function parseOrigin(text: string): string {
  const url = URL.parse(text)
  if (url?.protocol !== 'https:' && url?.protocol !== 'http:') {
    throw new Error(`QUORVEL_API_URL must be an address such as https://example.com, but it is "${text}".`)
  }
  return url.origin
}
