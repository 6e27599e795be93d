import { execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, onTestFinished, test } from 'vitest'

async function runSetUpScript(script: string, env: NodeJS.ProcessEnv): Promise<string> {
  return (await promisify(execFile)(process.execPath, ['--input-type=module', '-e', script], { env })).stdout
}

function makeThing(cache: string, fill: string): Promise<string> {
  return runSetUpScript(
    `import { cacheDir, makeOnce } from './scripts/setup-cache.mjs'; await makeOnce(cacheDir + '/thing', ${fill})`,
    { QUORVEL_CACHE_DIR: cache },
  )
}

test('two set-ups at once make a folder once, also after one that was killed', async () => {
  const cache = temporaryFolder()
  const make = (fill: string) => makeThing(cache, fill)
  await expect(make(`() => process.kill(process.pid, 'SIGKILL')`)).rejects.toMatchObject({ signal: 'SIGKILL' })

  const outputs = await Promise.all([1, 2].map(() => make(`() => console.log('made')`)))

  expect(outputs.join('')).toBe('made\n')
  expect(readdirSync(cache)).toEqual(['thing'])
})

test('a set-up succeeds while the compiler of a killed one still writes into the cache', async () => {
  const cache = temporaryFolder()
  const cwd = join(cache, 'thing.work')
  mkdirSync(cwd)
  const compiler = spawn('sh', ['-c', 'echo; i=0; while :>$i; do i=$(((i + 1) % 500)); done'], { cwd })
  const ended = once(compiler, 'exit')
  onTestFinished(async () => {
    compiler.kill()
    await ended
  })
  await once(compiler.stdout, 'data')

  expect(await makeThing(cache, `() => console.log('made')`)).toBe('made\n')
})

test('an engine that cannot be built is explained, not thrown', async () => {
  const script = `import { ensureEngineBuilt } from './scripts/engine/build-engine.mjs'; console.log(await ensureEngineBuilt())`
  const output = await runSetUpScript(script, { QUORVEL_CACHE_DIR: temporaryFolder(), PATH: temporaryFolder() })
  expect(output).toBe('It needs a C++ compiler, make, cmake.\n')
})
