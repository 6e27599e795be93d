import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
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
  writeFileSync(join(folder, 'index.js'), `${noteRun}\n${source}`)
  const cloud = startCloud('')
  onTestFinished(cloud.stop)
  return { cloud, runs: () => readFileSync(runsFile, 'utf8').trim().split(' ').map(Number) }
}

test('a service that cannot start is reported after its third try', async () => {
  const { cloud, runs } = startService('process.exit(1)')
  expect(await cloud.problem).toMatchObject({ kind: 'unavailable' })
  expect(runs()).toHaveLength(3)
})

test('the stop ends a service that does not react', async () => {
  const { cloud, runs } = startService(`
    console.log(JSON.stringify({ apiUrl: 'https://localhost:2', webUrl: 'http://localhost:3' }))
    setTimeout(() => {}, 60_000)`)
  await cloud.settled
  await cloud.stop()
  expect(runs().map(isRunning)).toEqual([false])
})
