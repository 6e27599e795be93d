/** Brings a fresh clone to where it can be built. Runs before any package is there, so it uses Node.js alone. */
import { spawn, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { ensureEngineBuilt } from './engine/build-engine.mjs'
import { engineDir } from './engine/recipe.mjs'
import { findProgram } from './find-program.mjs'
import { projectDir } from './project.mjs'
import {
  PACTL,
  POCKETSPHINX,
  TO_BUILD_ENGINE,
  TO_BUILD_MDF,
  TO_COMPILE,
  TO_RUN,
  TO_TEST,
  YT_DLP,
} from './system-packages.mjs'
import { ensureMdfBuilt, mdfFile } from './wasm/modules.mjs'

const stampFile = join(projectDir, 'node_modules/.installed-from')
const lockHash = createHash('sha256')
  .update(readFileSync(join(projectDir, 'package-lock.json')))
  .update(`${process.platform} ${process.arch} ${process.versions.modules}`)
  .digest('hex')
const arePackagesCurrent = existsSync(stampFile) && readFileSync(stampFile, 'utf8') === lockHash

/** Only where the database library can't be downloaded ready-made. @type {Partial<Record<NodeJS.Platform, string>>} */
const COMPILER_HINTS = {
  win32:
    'If a package could not be compiled, run the installer of Node.js again and tick its tools for native modules.',
  darwin: 'If a package could not be compiled, run "xcode-select --install" first.',
}

const isForTests = process.argv.includes('--for-tests')
// Elsewhere programs are not found by the search path, and the speech engine is not built by us.
const isLinux = process.platform === 'linux'

if (isLinux) {
  const forEngine = existsSync(engineDir) ? [] : TO_BUILD_ENGINE
  const forMdf = existsSync(mdfFile) ? [] : TO_BUILD_MDF
  await ensureSystemPackages([
    ...TO_RUN,
    ...(arePackagesCurrent ? [] : TO_COMPILE),
    ...(isForTests ? [...TO_TEST, ...forEngine, ...forMdf] : []),
  ])
  // Only at a first set-up: a start without a network must not wait for these every time.
  if (!arePackagesCurrent && mayInstall())
    await installSystemPackages(findMissing([...forEngine, YT_DLP, PACTL, POCKETSPHINX]))
}

const [engineProblem] = await Promise.all([
  isLinux ? ensureEngineBuilt({ isRequired: isForTests }) : null,
  ensurePackages(),
])
if (engineProblem && isForTests) stop(`The tests need the speech engine, which could not be built. ${engineProblem}`)
if (engineProblem) console.warn(`Quorvel starts without its speech engine, which could not be built. ${engineProblem}`)

if (process.platform === 'darwin') await ensureMicHelperBuilt()

if (isLinux && isForTests) {
  const { ensureTestData } = await import('../test/data/scripts/prepare.mjs')
  await ensureTestData()
  await ensureMdfBuilt()
}

/** The helper tells which program uses the microphone. Without Apple's compiler, calls that begin go unnoticed. */
async function ensureMicHelperBuilt() {
  const isBuilt = existsSync(join(projectDir, 'resources/mic-activity/quorvel-mic-activity'))
  // Starting a compiler that is not there would open a question on the screen.
  if (isBuilt || spawnSync('xcode-select', ['-p']).status !== 0) return
  if (!(await run('native/mac-mic-activity/build.sh', []))) console.warn('Quorvel will not notice calls that begin.')
}

async function ensurePackages() {
  if (arePackagesCurrent) return
  console.log('Installing packages. The first time takes a few minutes …')
  if (!(await run('npm', ['ci', '--include=dev', '--no-audit', '--no-fund']))) {
    stop(`"npm ci" failed; its output stands above. ${COMPILER_HINTS[process.platform] ?? ''}`)
  }
  writeFileSync(stampFile, lockHash)
}

/** @typedef {import('./system-packages.mjs').SystemPackage} SystemPackage */

/** @param {SystemPackage[]} needed */
async function ensureSystemPackages(needed) {
  const missing = findMissing(needed)
  if (missing.length === 0) return

  const names = namesOf(missing)
  if (!findProgram(['apt-get'])) stop(`Quorvel needs ${names}. Install what is missing, then start again.`)
  if (!mayInstall()) {
    stop(
      `Quorvel needs ${names}. Run this, then start again:\n\n  sudo apt-get ${installArguments(missing).join(' ')}\n`,
    )
  }
  if (!(await installSystemPackages(missing))) stop(`Installing ${names} failed; the output stands above.`)
}

/**
 * Returns whether they are installed now.
 * @param {SystemPackage[]} missing
 */
async function installSystemPackages(missing) {
  if (missing.length === 0) return true
  console.log(`Installing ${namesOf(missing)} …`)
  return (await run('apt-get', ['update'])) && run('apt-get', installArguments(missing))
}

function mayInstall() {
  return process.getuid?.() === 0 && Boolean(findProgram(['apt-get']))
}

/** @param {SystemPackage[]} packages */
function findMissing(packages) {
  return [...new Set(packages)].filter(({ programs }) => !findProgram(programs))
}

/** @param {SystemPackage[]} packages */
function namesOf(packages) {
  return packages.map(({ what }) => what).join(', ')
}

/** @param {SystemPackage[]} packages */
function installArguments(packages) {
  return ['install', '-y', '--no-install-recommends', ...packages.flatMap(({ debian }) => debian)]
}

/**
 * Resolves with whether the program succeeded.
 * @param {string} program
 * @param {string[]} args
 * @returns {Promise<boolean>}
 */
function run(program, args) {
  const child = spawn(program, args, {
    cwd: projectDir,
    stdio: 'inherit',
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    shell: process.platform === 'win32',
  })
  return new Promise((resolve) => child.on('error', () => resolve(false)).on('exit', (code) => resolve(code === 0)))
}

/** @param {string} message */
function stop(message) {
  console.error(message)
  process.exit(1)
}
