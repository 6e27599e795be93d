import { execFile } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { promisify } from 'node:util'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'

async function runSetUpScript(script: string, env: NodeJS.ProcessEnv): Promise<string> {
  return (await promisify(execFile)(process.execPath, ['--input-type=module', '-e', script], { env })).stdout
}

test('two set-ups at once make a folder once, also after one that was killed', async () => {
  const cache = temporaryFolder()
  const make = (fill: string) =>
    runSetUpScript(
      `import { cacheDir, makeOnce } from './scripts/setup-cache.mjs'; await makeOnce(cacheDir + '/thing', ${fill})`,
      { QUORVEL_CACHE_DIR: cache },
    )
  await expect(make(`() => process.kill(process.pid, 'SIGKILL')`)).rejects.toMatchObject({ signal: 'SIGKILL' })

  const outputs = await Promise.all([1, 2].map(() => make(`() => console.log('made')`)))

  expect(outputs.join('')).toBe('made\n')
  expect(readdirSync(cache)).toEqual(['thing'])
})

test('an engine that cannot be built is explained, not thrown', async () => {
  const script = `import { ensureEngineBuilt } from './scripts/engine/build-engine.mjs'; console.log(await ensureEngineBuilt())`
  const output = await runSetUpScript(script, { QUORVEL_CACHE_DIR: temporaryFolder(), PATH: temporaryFolder() })
  expect(output).toBe('It needs a C++ compiler, make, cmake.\n')
})
