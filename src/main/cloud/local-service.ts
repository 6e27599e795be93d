/** The cloud service that runs on this computer, as a child that this module alone starts, watches and restarts. */

import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { createInterface } from 'node:readline'
import { createLogger } from '@node/log'
import { attachBoundedChildLogDrain } from '@node/processes/child-log'
import { killChild } from '@node/processes/children'
import { NEWER_DATA, type StoreRepair } from '@shared/cloud/local-service'
import { isNonEmptyText, isRecord, parseJson } from '@shared/json'
import type { CloudAddresses } from '@shared/launch-values'
import { MINUTE, SECOND } from '@shared/time/durations'
import type { LocalCertificate } from './certificate'

const log = createLogger('Cloud')

interface LocalServiceOptions {
  program: string
  dataDir: string
  certificate: LocalCertificate
  secret: string
  /** After every start. The service keeps its ports where it can. */
  onListening(addresses: CloudAddresses): void
  onRepaired(repair: StoreRepair): void
  /** A newer version has changed the data, so that this one cannot start the service. */
  onNewerData(): void
  /** `failedStarts` counts the runs in a row that ended before they listened. */
  onDown(failedStarts: number): void
}

const FIRST_RESTART_MS = 250
const SLOWEST_RESTART_MS = 30 * SECOND
/** A run this long counts as healthy: the next restart is quick again. */
const HEALTHY_RUN_MS = MINUTE
const STOP_GRACE_MS = 2 * SECOND

/** Returns the function that stops it, which resolves when the service has exited. */
export function superviseLocalService(options: LocalServiceOptions): () => Promise<void> {
  let child: ChildProcess
  let restartTimer: NodeJS.Timeout | undefined
  let restartMs = FIRST_RESTART_MS
  let isStopped = false
  let failedStarts = 0

  function start(): void {
    const startedAt = performance.now()
    failedStarts++
    child = spawnService({
      ...options,
      onListening(addresses) {
        failedStarts = 0
        options.onListening(addresses)
      },
    })
    child.on('close', (code, signal) => {
      if (isStopped) return
      if (performance.now() - startedAt > HEALTHY_RUN_MS) restartMs = FIRST_RESTART_MS
      log.warn(`the service ended (${signal ?? code}); starting it again in ${restartMs} ms`)
      restartTimer = setTimeout(start, restartMs)
      restartMs = Math.min(SLOWEST_RESTART_MS, restartMs * 2)
      options.onDown(failedStarts)
    })
  }

  start()
  return () => {
    isStopped = true
    clearTimeout(restartTimer)
    return endService(child)
  }
}

async function endService(child: ChildProcess): Promise<void> {
  if (child.pid === undefined || child.exitCode !== null || child.signalCode !== null) return
  // A service that is busy, as with the rebuild of its store, does not notice that its input has closed.
  const timer = setTimeout(() => child.kill('SIGKILL'), STOP_GRACE_MS)
  child.stdin?.destroy()
  await once(child, 'exit')
  clearTimeout(timer)
}

/** The service ends when its input closes, and so with this process, however that ends. */
function spawnService({
  program,
  dataDir,
  certificate,
  secret,
  onListening,
  onRepaired,
  onNewerData,
}: LocalServiceOptions): ChildProcess {
  const child = spawn(process.execPath, [program], {
    env: {
      ...process.env,
      QUORVEL_CLOUD_DATA_DIR: dataDir,
      QUORVEL_CLOUD_CERT_FILE: certificate.certificateFile,
      QUORVEL_CLOUD_KEY_FILE: certificate.keyFile,
      QUORVEL_CLOUD_SECRET: secret,
    },
    // Out of reach of Ctrl+C in the terminal, which asks us to quit and may be answered with Cancel.
    detached: process.platform !== 'win32',
    windowsHide: true,
  })
  child.on('error', (error) => log.error('the service could not be started:', error))
  // Its speech engines don't notice when it is killed, but they are in its process group. Windows ends them with it.
  if (process.platform !== 'win32') child.on('exit', () => killChild(child, 'SIGKILL', true))
  attachBoundedChildLogDrain({ stderr: child.stderr }, 'cloud')
  createInterface(child.stdout).on('line', (line) => {
    const said = parseJson(line)
    if (isRecord(said) && isNonEmptyText(said.apiUrl) && isNonEmptyText(said.webUrl)) {
      onListening({ apiUrl: said.apiUrl, webUrl: said.webUrl })
      if (isRecord(said.repair)) onRepaired({ isComplete: said.repair.isComplete === true })
    }
    if (isRecord(said) && said.failure === NEWER_DATA) onNewerData()
  })
  return child
}
