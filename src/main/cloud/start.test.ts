/*
 * Runs `startCloud` on throwaway service scripts, each executed as a real process. Every run notes
 * its process id in a file first, so the tests can count the starts and see what is still alive.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { NEWER_DATA } from '@shared/cloud/local-service'
import { isRunning } from '@test/fixtures/is-running'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, onTestFinished, test } from 'vitest'
import { startCloud } from './start'

/** Starts a service with this source. Each run first adds its process id to a list. */
function startService(source: string) {
  const folder = join(installFakeShell().app.getFolder('application'), 'cloud')
  const runsFile = join(folder, 'runs')
  mkdirSync(folder, { recursive: true })
  const noteRun = `require('node:fs').appendFileSync(${JSON.stringify(runsFile)}, process.pid + ' ')`
  // `startCloud` looks for `cloud/index.js` in the application folder and spawns it at once, so
  // the script must be there before the call.
  writeFileSync(join(folder, 'index.js'), `${noteRun}\n${source}`)
  const cloud = startCloud('')
  onTestFinished(cloud.stop)
  return { cloud, runs: () => readFileSync(runsFile, 'utf8').trim().split(' ').map(Number) }
}

// `unavailable` takes three runs in a row that end without listening, 250 and 500 ms apart;
// `newer-data` is reported as soon as the first run prints it.
test.each([
  { why: 'for no reason that it knows', says: '', kind: 'unavailable', tries: 3 },
  { why: 'with the data of a newer version', says: { failure: NEWER_DATA }, kind: 'newer-data', tries: 1 },
])('a service that cannot start $why is reported after try $tries', async ({ says, kind, tries }) => {
  const { cloud, runs } = startService(`console.log(${JSON.stringify(JSON.stringify(says))}); process.exitCode = 1`)
  expect(await cloud.problem).toMatchObject({ kind })
  expect(runs()).toHaveLength(tries)
})

test('the stop ends a service that does not react', async () => {
  // The timer keeps the process alive when its input closes, so `stop` has to wait out its grace
  // of two seconds and then kill it.
  const { cloud, runs } = startService(`
    console.log(JSON.stringify({ apiUrl: 'https://localhost:2', webUrl: 'http://localhost:3' }))
    setTimeout(() => {}, 60_000)`)
  await cloud.settled
  await cloud.stop()
  expect(runs().map(isRunning)).toEqual([false])
})
