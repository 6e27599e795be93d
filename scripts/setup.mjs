/** Brings a fresh clone to where it can be built. Runs before any package is there, so it uses Node.js alone. */
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { findProgram } from './find-program.mjs'
import { projectDir } from './project.mjs'
import { TO_COMPILE, TO_RUN, TO_TEST } from './system-packages.mjs'

const stampFile = join(projectDir, 'node_modules/.installed-from')
const lockHash = createHash('sha256')
  .update(readFileSync(join(projectDir, 'package-lock.json')))
  .update(`${process.platform} ${process.arch} ${process.versions.modules}`)
  .digest('hex')
const arePackagesCurrent = existsSync(stampFile) && readFileSync(stampFile, 'utf8') === lockHash

// Elsewhere programs are not found by the search path; the application says at its start what it lacks.
if (process.platform === 'linux') {
  ensureSystemPackages([
    ...TO_RUN,
    ...(arePackagesCurrent ? [] : TO_COMPILE),
    ...(process.argv.includes('--for-tests') ? TO_TEST : []),
  ])
}

if (!arePackagesCurrent) {
  console.log('Installing packages. The first time takes a few minutes …')
  run('npm', ['ci', '--include=dev', '--no-audit', '--no-fund'])
  writeFileSync(stampFile, lockHash)
}

/** @param {import('./system-packages.mjs').SystemPackage[]} needed */
function ensureSystemPackages(needed) {
  const missing = needed.filter(({ programs }) => !findProgram(programs))
  if (missing.length === 0) return

  const names = missing.map(({ what }) => what).join(', ')
  const install = ['install', '-y', '--no-install-recommends', ...missing.flatMap(({ debian }) => debian)]
  if (!findProgram(['apt-get'])) stop(`Quorvel needs ${names}. Install what is missing, then start again.`)
  if (process.getuid?.() !== 0) {
    stop(`Quorvel needs ${names}. Run this, then start again:\n\n  sudo apt-get ${install.join(' ')}\n`)
  }
  console.log(`Installing ${names} …`)
  run('apt-get', ['update'])
  run('apt-get', install)
}

/**
 * @param {string} program
 * @param {string[]} args
 */
function run(program, args) {
  const { status } = spawnSync(program, args, {
    cwd: projectDir,
    stdio: 'inherit',
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    shell: process.platform === 'win32',
  })
  if (status !== 0) stop(`"${program} ${args.join(' ')}" failed; its output stands above.`)
}

/** @param {string} message */
function stop(message) {
  console.error(message)
  process.exit(1)
}
