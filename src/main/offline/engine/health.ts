/** Whether the engine starts. */
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { runProgram } from '@node/processes/run'
import { errorCode, errorMessage } from '@shared/errors'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { SECOND } from '@shared/time/durations'
import { getPinnedEngineVersion } from './builds'
import { getInstalledEngineVersion } from './meta'
import { getBinaryName, getEngineBinaryPath, isEngineInstalled } from './paths'

interface EngineSmokeTest {
  ok: boolean
  version: string
  error?: string
}

const HELP_TIMEOUT_MS = 15 * SECOND
const QUOTED_LENGTH = 200

/** Never rejects. */
export async function runEngineSmokeTest(): Promise<EngineSmokeTest> {
  // The pinned version stands in when none is recorded, so the result has a version even without
  // an engine.
  const version = getInstalledEngineVersion() ?? getPinnedEngineVersion()
  // `findFault` resolves with a sentence when the program ran but answered wrongly, and rejects
  // when the run itself failed. Both end up in `error`; a timeout gets its own wording because the
  // program did start.
  const error = await findFault().catch((failure: unknown) =>
    errorCode(failure) === 'TIMEOUT' ? `whisper-cli --help failed: ${errorMessage(failure)}` : spawnFailure(failure),
  )
  return error ? { ok: false, version, error } : { ok: true, version }
}

/** Throws unless the program in `stagingDir` starts. */
export async function verifyStagedBinary(stagingDir: string): Promise<void> {
  const path = join(stagingDir, getBinaryName())
  if (!existsSync(path)) {
    throw new Error(
      `whisper-cli binary not found in extracted ZIP at ${path}. The upstream release artifact layout may have changed.`,
    )
  }
  // This catch sees only runs that did not start or did not end in time. A non-zero exit code
  // resolves normally and is checked below.
  const { exitCode } = await runHelp(path).catch((error: unknown) => {
    throw new Error(errorCode(error) === 'TIMEOUT' ? helpFailure(errorMessage(error)) : spawnFailure(error))
  })
  if (exitCode !== 0) throw new Error(helpFailure(`exit code ${exitCode}`))
}

/** Our Linux build would pass `--help` without AVX2, and then crash at the first transcription. */
export async function assertProcessorSupported(): Promise<void> {
  // A file that can't be read becomes empty text, so no flags line is found and the check passes.
  // Only a processor that lists its flags without `avx2` is refused.
  const flags = (await readFile('/proc/cpuinfo', 'utf8').catch(() => '')).match(/^flags\s*:.*$/m)?.[0]
  if (flags && !/\bavx2\b/.test(flags)) {
    throw new Error(FAILURE_SENTENCES.speechEngineNeedsAvx2)
  }
}

async function findFault(): Promise<string | null> {
  if (!isEngineInstalled()) return 'whisper-cli engine is not installed'
  const { exitCode, stdout, stderr } = await runHelp(getEngineBinaryPath())
  const output = stdout + stderr
  // Quotes the end of the output: a script that writes `broken` and exits with 2 gives
  // `whisper-cli --help exited 2: broken`.
  if (exitCode !== 0) return `whisper-cli --help exited ${exitCode}: ${output.slice(-QUOTED_LENGTH).trim()}`
  // Exit code 0 is not enough: a program that only prints `hello` is reported as a fault. Both
  // streams are searched, so it doesn't matter which one carries the help text.
  if (/usage:|--model/i.test(output)) return null
  return `whisper-cli --help exited 0 but did not emit a recognizable help banner (output: ${output.slice(0, QUOTED_LENGTH).trim()})`
}

function runHelp(path: string) {
  return runProgram(path, ['--help'], { timeoutMs: HELP_TIMEOUT_MS })
}

function helpFailure(reason: string): string {
  return `whisper-cli --help failed: ${reason}. The binary may be missing required DLLs or be corrupted.`
}

function spawnFailure(error: unknown): string {
  return `Failed to spawn whisper-cli: ${errorMessage(error)}`
}
