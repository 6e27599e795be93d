/*
 * Runs `superviseLocalService` on a small Node.js program, so that real processes are killed and
 * restarted, and collects the two process ids that each run reports through `onListening`.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { isRunning } from '@test/fixtures/is-running'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, onTestFinished, test } from 'vitest'
import type { LocalCertificate } from './certificate'
import { superviseLocalService } from './local-service'

/** Starts an engine that ends by itself only after a minute, and names both process ids in place of its addresses. */
const SERVICE = `
  const engine = require('node:child_process').spawn('sleep', ['60'])
  console.log(JSON.stringify({ apiUrl: String(process.pid), webUrl: String(engine.pid) }))
  process.stdin.on('close', () => process.exit()).resume()`

test('a service that is killed is started again, and its engines do not outlive it', async () => {
  const dataDir = temporaryFolder()
  const program = join(dataDir, 'service.cjs')
  writeFileSync(program, SERVICE)
  const runs: { service: number; engine: number }[] = []
  const stop = superviseLocalService({
    program,
    dataDir,
    certificate: {} as LocalCertificate,
    secret: '',
    onListening: ({ apiUrl, webUrl }) => runs.push({ service: Number(apiUrl), engine: Number(webUrl) }),
    onRepaired() {},
    onNewerData() {},
    onDown() {},
  })
  onTestFinished(stop)
  // The process id of the first run is known only once it has reported.
  await expect.poll(() => runs).toHaveLength(1)

  // SIGKILL leaves the service no chance to end its engine, so that has to come from the
  // supervisor's `exit` handler.
  for (const { service } of runs) process.kill(service, 'SIGKILL')
  // Two entries prove the restart: the engine of the first run is gone, that of the second is
  // alive.
  await expect.poll(() => runs.map(({ engine }) => isRunning(engine))).toEqual([false, true])
})
