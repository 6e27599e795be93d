/**
 * `npm run package -- --key=FILE [--out=DIR] [--version=1.2.3] [--apple-team=ID]` turns the build into
 *
 *     DIR/quorvel/     an installed copy: `quorvel` starts it, on Windows `Install.cmd`. On macOS it is `DIR/Quorvel.app`
 *     DIR/updates/     the same version as a signed update: publish it by copying it into the cloud service's data folder
 *
 * Installed copies accept only updates signed with the same key. Make it once, and keep it away from the repository and
 * the server: `openssl genpkey -algorithm ed25519 -out FILE`.
 */
import { execFileSync } from 'node:child_process'
import { createHash, createPrivateKey, createPublicKey, sign } from 'node:crypto'
import { cpSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { findProgram } from './find-program.mjs'
import { addMacEngines } from './packaging/mac-engines.mjs'
import { copyRuntimePackages } from './packaging/runtime-packages.mjs'
import { addStarter, installFolder } from './packaging/starter.mjs'
import { buildDir, projectDir, version as projectVersion } from './project.mjs'
import { TO_BUILD_ENGINE } from './system-packages.mjs'

const BUILT_FOLDERS = ['main', 'cloud', 'workers', 'engine', 'pages', 'preload', 'resources']
/** Native code runs only on the system, processor and Node.js that it was compiled for. */
const target = `${process.platform}-${process.arch}-node${Number.parseInt(process.versions.node, 10)}`

const { values: options } = parseArgs({
  options: {
    key: { type: 'string' },
    out: { type: 'string' },
    version: { type: 'string', default: projectVersion },
    'apple-team': { type: 'string' },
  },
})
const { version } = options
const typedFrom = process.env.INIT_CWD ?? '.'
const outDir = resolve(typedFrom, options.out ?? join(projectDir, 'dist-package', version))
const installDir = join(outDir, installFolder(process.platform))
const applicationDir = join(installDir, 'versions', version)
const feedDir = join(outDir, 'updates', target)

if (!options.key) stop('Name the signing key: --key=FILE. To make one: openssl genpkey -algorithm ed25519 -out FILE')
if (!/^\d+\.\d+\.\d+$/.test(version)) stop(`A version is three numbers, such as 1.2.3, not "${version}".`)
if (existsSync(installDir)) stop(`${installDir} exists already. Delete it, or name another folder with --out.`)
const privateKey = createPrivateKey(readFileSync(resolve(typedFrom, options.key)))
if (privateKey.asymmetricKeyType !== 'ed25519') stop('The signing key must be an Ed25519 key.')
const bringsEngines = process.platform === 'darwin' && process.arch === 'arm64'
const missing = bringsEngines ? TO_BUILD_ENGINE.filter(({ programs }) => !findProgram(programs)) : []
if (missing.length > 0) stop(`To compile the speech engines, this needs ${missing.map(({ what }) => what).join(', ')}.`)

assembleInstalledCopy()
if (bringsEngines) {
  console.log('Building the speech engines. This takes some minutes …')
  await addMacEngines(join(applicationDir, 'resources'))
}
const starter = addStarter({
  platform: process.platform,
  installDir,
  nodePath: process.execPath,
  iconPath: join(projectDir, 'resources/icon.png'),
  version,
})
makeSignedUpdate()
console.log(`Installed copy: ${starter}\nSigned update:  ${feedDir}`)

function assembleInstalledCopy() {
  for (const name of BUILT_FOLDERS) cpSync(join(buildDir, name), join(applicationDir, name), { recursive: true })
  copyRuntimePackages(applicationDir)
  const publicKey = createPublicKey(privateKey).export({ type: 'spki', format: 'pem' })
  writeJson(join(applicationDir, 'installed.json'), { version, target, publicKey, appleTeamId: options['apple-team'] })
  writeJson(join(applicationDir, 'package.json'), { type: 'module' })
  cpSync(join(projectDir, 'scripts/packaging/launcher.mjs'), join(installDir, 'quorvel.mjs'))
  writeFileSync(join(installDir, 'current'), `${version}\n`)
}

function makeSignedUpdate() {
  const archive = join(feedDir, `${version}.tar.gz`)
  mkdirSync(feedDir, { recursive: true })
  // Some of these programs take the colon of a Windows path for the name of another computer.
  execFileSync('tar', ['--format=ustar', '-czf', `${version}.tar.gz`, '-C', applicationDir, '.'], { cwd: feedDir })
  const bytes = readFileSync(archive)
  const sha256 = createHash('sha256').update(bytes).digest('hex')
  const manifest = JSON.stringify({ version, target, releaseDate: new Date(), size: bytes.length, sha256 })
  const signature = sign(null, Buffer.from(manifest), privateKey).toString('base64')
  writeJson(join(feedDir, 'latest.json'), { manifest, signature })
}

/**
 * @param {string} file
 * @param {object} value
 */
function writeJson(file, value) {
  writeFileSync(file, `${JSON.stringify(value, null, 2)}\n`)
}

/**
 * @param {string} message
 * @returns {never}
 */
function stop(message) {
  console.error(message)
  process.exit(1)
}
