/** The WebAssembly modules of the echo cancellers. Each is compiled once and named after a hash of its source. */
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, renameSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { projectDir } from '../project.mjs'
import { cacheDir, makeOnce } from '../setup-cache.mjs'

const NLMS_SOURCE = join(projectDir, 'src/renderer/lib/audio/echo/nlms/nlms.as.ts')
const NLMS_FLAGS = ['-O3', '--enable', 'simd', '--runtime', 'stub', '--noAssert', '--use', 'abort=']
const MDF_SCRIPT = join(projectDir, 'scripts/wasm/build-mdf.sh')

/** Needs a C compiler, so only the tests' set-up builds it. The application runs without. */
export const mdfFile = join(cacheDir, `mdf-${hashOf(MDF_SCRIPT)}`, 'mdf.wasm')

export const aec3File = join(projectDir, 'node_modules/@ennuicastr/webrtcaec3.js/dist/webrtcaec3-0.3.0.wasm')

/** Returns the path of the module. */
export function ensureNlmsBuilt() {
  const file = join(projectDir, 'node_modules/.cache', `nlms-${hashOf(NLMS_SOURCE)}`, 'nlms.wasm')
  if (existsSync(file)) return file
  mkdirSync(dirname(file), { recursive: true })
  // Several builds may run side by side.
  const unfinished = `${file}.${process.pid}.wasm`
  const compiler = join(projectDir, 'node_modules/assemblyscript/bin/asc.js')
  execFileSync(process.execPath, [compiler, NLMS_SOURCE, ...NLMS_FLAGS, '-o', unfinished], { stdio: 'inherit' })
  renameSync(unfinished, file)
  return file
}

export function ensureMdfBuilt() {
  return makeOnce(dirname(mdfFile), (output) => {
    execFileSync('sh', [MDF_SCRIPT, join(output, 'mdf.wasm')], { stdio: 'inherit' })
  })
}

/** @param {string} file */
function hashOf(file) {
  return createHash('sha256').update(readFileSync(file)).digest('hex').slice(0, 12)
}
