/** Builds the speech engine from its sources, on a Mac that has the tools for it. */
import { existsSync } from 'node:fs'
import { copyFile, mkdir, rm } from 'node:fs/promises'
import { availableParallelism } from 'node:os'
import { dirname, join } from 'node:path'
import { downloadFile } from '@main/cloud/download'
import { createLogger } from '@node/log'
import { byLine, type ProgramResult, runProgram } from '@node/processes/run'
import { AppError, errorCode, errorMessage } from '@shared/errors'
import type { EngineProgress } from '@shared/models/engine'
import { MINUTE, SECOND } from '@shared/time/durations'
import { getPinnedEngineVersion } from './builds'
import { getBinaryName, getServerBinaryName, isFile } from './paths'

interface BuildSteps {
  signal: AbortSignal
  onProgress(progress: EngineProgress): void
  source?: WhisperCppSource
}

interface WhisperCppSource {
  address: string
  sha256: string
}

type BuildToolchain =
  | { ok: true; cmakeVersion: string; compiler: string }
  | { ok: false; missing: 'cmake' | 'compiler'; cmakeVersion?: string; message: string }

const BUILD_TIMEOUT_MS = 30 * MINUTE
const UNPACK_TIMEOUT_MS = 2 * MINUTE
const QUERY_TIMEOUT_MS = 10 * SECOND
const HELP_TIMEOUT_MS = 20 * SECOND
const KEPT_OUTPUT = 4000
const QUOTED_OUTPUT = 1200

const PINNED_SOURCE_DIGESTS: Record<string, string> = {
  'v1.9.2': 'a6abd064fcca8b85e794d205abf328c522e9451db43a3eadc178b883b7d0e9cd',
}

const CMAKE_MISSING =
  'CMake is required to build the offline engine but was not found. Install it with Homebrew:  brew install cmake  (or download the installer from https://cmake.org/download), then click Retry.'
const COMPILER_MISSING =
  'A C/C++ compiler is required to build the offline engine. Install the Xcode Command Line Tools:  xcode-select --install  (accept the system prompt), then click Retry.'

/** Metal's code goes into the program, because only the program is installed. */
const CMAKE_OPTIONS = [
  '-DCMAKE_BUILD_TYPE=Release',
  '-DBUILD_SHARED_LIBS=OFF',
  '-DWHISPER_BUILD_TESTS=OFF',
  '-DGGML_OPENMP=OFF',
  '-DGGML_CCACHE=OFF',
  '-DGGML_METAL_EMBED_LIBRARY=ON',
]

const log = createLogger('whisper-engine')

/** Puts both programs into `stagingDir`. Rejects with a sentence to show. */
export async function buildEngineFromSourceMac(stagingDir: string, steps: BuildSteps): Promise<void> {
  const toolchain = await checkBuildToolchain()
  if (!toolchain.ok) throw new AppError('BUILD_TOOLS_MISSING', toolchain.message)
  log.info(`building the engine with cmake ${toolchain.cmakeVersion} and ${toolchain.compiler}`)

  const workDir = join(dirname(stagingDir), 'build')
  const sourceDir = await fetchWhisperCppSource(getPinnedEngineVersion(), workDir, steps)
  const buildDir = join(workDir, 'out')
  steps.onProgress({ phase: 'extracting', percent: 100, receivedBytes: 0, totalBytes: 0 })
  await runCmake(['-S', sourceDir, '-B', buildDir, ...CMAKE_OPTIONS], workDir, steps.signal)
  const targets = ['--target', 'whisper-cli', 'whisper-server', '--config', 'Release']
  const jobs = ['-j', String(availableParallelism())]
  await runCmake(['--build', buildDir, ...targets, ...jobs], workDir, steps.signal)

  steps.onProgress({ phase: 'verifying', percent: 100, receivedBytes: 0, totalBytes: 0 })
  await verifyBinary(findBuiltBinary(buildDir, getBinaryName()) ?? join(buildDir, 'bin', getBinaryName()))
  for (const name of [getBinaryName(), getServerBinaryName()]) {
    const path = findBuiltBinary(buildDir, name)
    if (path) await copyFile(path, join(stagingDir, name))
  }
}

export async function checkBuildToolchain(): Promise<BuildToolchain> {
  const query = (command: string, arg: string) =>
    runProgram(command, [arg], { timeoutMs: QUERY_TIMEOUT_MS }).then(
      ({ exitCode, stdout }) => (exitCode === 0 ? stdout : null),
      () => null,
    )
  const cmakeVersion = (await query('cmake', '--version'))?.match(/cmake version (\S+)/)?.[1]
  if (!cmakeVersion) return { ok: false, missing: 'cmake', message: CMAKE_MISSING }
  const hasCommandLineTools = (await query('xcode-select', '-p')) !== null
  const compiler = hasCommandLineTools ? (await query('cc', '--version'))?.split('\n')[0] : undefined
  if (compiler === undefined) return { ok: false, missing: 'compiler', cmakeVersion, message: COMPILER_MISSING }
  return { ok: true, cmakeVersion, compiler }
}

/** Returns the folder of the unpacked sources. */
async function fetchWhisperCppSource(version: string, workDir: string, steps: BuildSteps): Promise<string> {
  const { address, sha256: expected } = steps.source ?? whisperCppSource(version)
  const [archive, sourceDir] = [join(workDir, 'src.tar.gz'), join(workDir, 'src')]
  await mkdir(workDir, { recursive: true })
  try {
    const { sha256 } = await downloadFile(address, archive, {
      signal: steps.signal,
      onProgress: (receivedBytes, totalBytes) =>
        steps.onProgress({
          phase: 'downloading',
          percent: totalBytes ? Math.round((100 * receivedBytes) / totalBytes) : 0,
          receivedBytes,
          totalBytes,
        }),
    })
    if (sha256 !== expected) {
      throw new AppError(
        'sha256_mismatch',
        `whisper.cpp ${version} source failed its checksum (expected ${expected}, got ${sha256}). Not building from it.`,
      )
    }
    await rm(sourceDir, { recursive: true, force: true })
    await mkdir(sourceDir)
    const args = ['-xzf', 'src.tar.gz', '-C', 'src', '--strip-components=1']
    await runProgram('tar', args, { cwd: workDir, timeoutMs: UNPACK_TIMEOUT_MS, signal: steps.signal })
  } finally {
    await rm(archive, { force: true })
  }
  if (!existsSync(join(sourceDir, 'CMakeLists.txt'))) {
    throw new Error(`The whisper.cpp ${version} source archive has no CMakeLists.txt.`)
  }
  return sourceDir
}

function whisperCppSource(version: string): WhisperCppSource {
  const sha256 = PINNED_SOURCE_DIGESTS[version]
  if (!sha256) throw new Error(`The checksum of the whisper.cpp ${version} sources is not known.`)
  return { address: `https://github.com/ggml-org/whisper.cpp/archive/refs/tags/${version}.tar.gz`, sha256 }
}

async function runCmake(args: string[], cwd: string, signal: AbortSignal): Promise<void> {
  let output = ''
  const readLines = byLine((line) => {
    output = `${output}${line.trim()}\n`.slice(-KEPT_OUTPUT)
  })
  // Killed at once: cmake passes no polite stop on to the compilers.
  const options = { cwd, signal, timeoutMs: BUILD_TIMEOUT_MS, graceMs: 0, hasChildren: true }
  const { exitCode } = await runProgram('cmake', args, {
    ...options,
    onOutput: readLines,
    onErrorOutput: readLines,
  }).catch((error: unknown): ProgramResult => {
    const code = errorCode(error)
    if (code === 'CANCELLED') throw error
    if (code !== 'TIMEOUT') throw new Error(`Failed to spawn cmake: ${errorMessage(error)}`, { cause: error })
    throw new Error(`cmake timed out after ${Math.round(BUILD_TIMEOUT_MS / MINUTE)} minutes`, { cause: error })
  })
  if (exitCode === 0) return
  throw new Error(`cmake exited ${exitCode} (args: ${args.join(' ')}). Last output:\n${output.slice(-QUOTED_OUTPUT)}`)
}

/** Each generator of cmake has a place of its own for programs. */
export function findBuiltBinary(buildDir: string, name: string): string | null {
  const places = [join(buildDir, 'bin', name), join(buildDir, 'bin', 'Release', name), join(buildDir, name)]
  return places.find(isFile) ?? null
}

/** Some builds print their help and end with an error all the same. */
async function verifyBinary(path: string): Promise<void> {
  if (!isFile(path)) throw new Error(`whisper-cli not found at ${path} after build`)
  const { exitCode, stdout, stderr } = await runProgram(path, ['--help'], { timeoutMs: HELP_TIMEOUT_MS }).catch(
    (error: unknown) => {
      throw new Error(`Failed to spawn built whisper-cli: ${errorMessage(error)}`, { cause: error })
    },
  )
  if (exitCode === 0 || /usage:|--model/i.test(stdout + stderr)) return
  throw new Error(
    `whisper-cli --help failed after build: exit code ${exitCode}. The built binary may be linked against a missing library.`,
  )
}
