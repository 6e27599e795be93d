/** Builds the application into the build folder, unless no source has changed since the last build. */
import { createHash } from 'node:crypto'
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { engineDir } from './engine/recipe.mjs'
import { buildDir, projectDir, SOURCE_FOLDERS } from './project.mjs'
import { mdfFile } from './wasm/modules.mjs'

const stampFile = join(buildDir, '.sources')
const hasEngine = existsSync(engineDir)

function fingerprintSources() {
  const hash = createHash('sha256').update(`${hasEngine ? engineDir : ''} ${existsSync(mdfFile)}`)
  const files = SOURCE_FOLDERS.flatMap((folder) =>
    readdirSync(join(projectDir, folder), { recursive: true, encoding: 'utf8' }).map((file) => join(folder, file)),
  )
  for (const file of ['package.json', 'package-lock.json', ...files.sort()]) {
    const stats = statSync(join(projectDir, file), { throwIfNoEntry: false })
    if (stats?.isFile() && !file.includes('.test.')) hash.update(`${file} ${stats.size} ${stats.mtimeMs}\n`)
  }
  return hash.digest('hex')
}

/** Windows and macOS bring neither of them, so they come from npm. */
function copyMediaPrograms() {
  for (const name of ['ffmpeg', 'ffprobe']) {
    const program = process.platform === 'win32' ? `${name}.exe` : name
    const system = `${process.platform}-${process.arch}`
    const source = join(projectDir, 'node_modules', `@${name}-installer`, system, program)
    if (existsSync(source)) cpSync(source, join(buildDir, 'resources/bin', program))
  }
}

const fingerprint = fingerprintSources()
if (!existsSync(stampFile) || readFileSync(stampFile, 'utf8') !== fingerprint) {
  console.log('Building Quorvel …')
  // A test runner sets this for itself, and the bundler would take it for the application.
  process.env.NODE_ENV = 'production'
  const { bundlePages, bundlePreload, bundleProgram, bundleWorkers } = await import('./bundles.mjs')
  mkdirSync(buildDir, { recursive: true })
  for (const name of ['.sources', 'resources', 'engine']) rmSync(join(buildDir, name), { recursive: true, force: true })
  cpSync(join(projectDir, 'resources'), join(buildDir, 'resources'), { recursive: true })
  copyMediaPrograms()
  // The cloud service hands these files out, so they travel with it.
  mkdirSync(join(buildDir, 'engine'))
  if (hasEngine) cpSync(join(engineDir, 'downloads'), join(buildDir, 'engine'), { recursive: true })

  const results = await Promise.allSettled([
    bundleProgram('src/main/index.ts', 'main'),
    bundleProgram('cloud/index.ts', 'cloud'),
    bundlePreload('src/shell/injected/index.ts', 'shell'),
    bundleWorkers(['src', 'cloud'], 'workers'),
    bundlePreload('src/bridge/preload.ts', 'bridge'),
    bundlePages(),
  ])
  const failures = results.filter((result) => result.status === 'rejected')
  for (const { reason } of failures) console.error(reason.message)
  if (failures.length > 0) process.exit(1)
  writeFileSync(stampFile, fingerprint)
}
