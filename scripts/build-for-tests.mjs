/**
 * The application, and in `controlled/` a second one for journeys: its main process takes orders from a test, and its
 * pages have one more entry, through which a test reaches their modules.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { buildDir, projectDir } from './project.mjs'

const SHARED_FOLDERS = ['cloud', 'workers', 'engine', 'preload', 'resources']

await import('./build.mjs')
process.env.NODE_ENV = 'production'
const { bundlePages, bundleProgram } = await import('./bundles.mjs')

async function bundleControlledPages() {
  const entry = join(projectDir, 'test/journeys/support/page-modules.ts')
  const stampFile = join(buildDir, 'controlled/.sources')
  const fingerprint = readFileSync(join(buildDir, '.sources'), 'utf8') + readFileSync(entry, 'utf8')
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === fingerprint) return
  rmSync(stampFile, { force: true })
  await bundlePages('controlled/pages', entry)
  writeFileSync(stampFile, fingerprint)
}

mkdirSync(join(buildDir, 'controlled'), { recursive: true })
for (const name of SHARED_FOLDERS) {
  const link = join(buildDir, 'controlled', name)
  rmSync(link, { force: true })
  symlinkSync(join('..', name), link, 'junction')
}
await Promise.all([
  bundleProgram('test/journeys/support/controlled-main.ts', 'controlled/main'),
  bundleControlledPages(),
])
