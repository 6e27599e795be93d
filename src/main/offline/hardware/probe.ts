import { runProgram } from '@node/processes/run'
import { AppError, errorCode } from '@shared/errors'
import { SECOND } from '@shared/time/durations'

/** PowerShell alone can take seconds to start. */
export const GPU_PROBE_TIMEOUT_MS = 8 * SECOND
export const VRAM_PROBE_TIMEOUT_MS = 5 * SECOND
export const CORE_PROBE_TIMEOUT_MS = 5 * SECOND
const MAX_OUTPUT_LENGTH = 10 * 1024 * 1024

/** The computer that is probed. */
export interface ProbedSystem {
  platform: NodeJS.Platform
  arch: string
  /** Returns a program's output. Rejects when it is missing, takes too long or fails. `env` replaces our own. */
  run(command: string, args: string[], timeoutMs: number, env?: NodeJS.ProcessEnv): Promise<string>
}

export const THIS_SYSTEM: ProbedSystem = {
  platform: process.platform,
  arch: process.arch,
  async run(command, args, timeoutMs, env) {
    const { exitCode, stdout } = await runProgram(command, args, { timeoutMs, env, maxOutputLength: MAX_OUTPUT_LENGTH })
    if (exitCode === 0) return stdout
    throw new AppError(exitCode === null ? 'signal' : `exit:${exitCode}`, `${command} failed`)
  },
}

export function isAppleSilicon({ platform, arch }: ProbedSystem): boolean {
  return platform === 'darwin' && arch === 'arm64'
}

export function classifyProbeFailure(error: unknown): string {
  const code = errorCode(error)
  return code === 'TIMEOUT' ? 'timeout' : (code ?? 'unknown')
}

export function nvidiaQuery(fields: string): string[] {
  return [`--query-gpu=${fields}`, '--format=csv,noheader,nounits']
}

export function powerShellCommand(command: string): string[] {
  return ['-NoProfile', '-NonInteractive', '-Command', command]
}

/** Trimmed, without the empty ones. */
export function linesOf(output: string): string[] {
  return output.split('\n').flatMap((line) => line.trim() || [])
}
