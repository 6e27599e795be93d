import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { EXTERNAL_PACKAGES } from '../../scripts/bundles.mjs'
import { copyRuntimePackages } from '../../scripts/packaging/runtime-packages.mjs'

test('an installed copy can load every package that the bundles leave out', { timeout: 120_000 }, async () => {
  const cwd = temporaryFolder()
  copyRuntimePackages(cwd)
  const script = `Promise.all(${JSON.stringify(EXTERNAL_PACKAGES)}.map((name) => import(name)))`
  await expect(promisify(execFile)(process.execPath, ['-e', script], { cwd })).resolves.toBeDefined()
})
