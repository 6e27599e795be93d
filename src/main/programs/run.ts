import { spawn } from 'node:child_process'
import { AppError } from '@shared/errors'
import { SECOND } from '@shared/time/durations'
import { trackChild } from './children'

export interface RunOptions {
  /** Null for work whose length depends on its input; such work takes a `signal`. */
  timeoutMs: number | null
  signal?: AbortSignal
  input?: string | Uint8Array
  cwd?: string
  env?: NodeJS.ProcessEnv
  /** Of each stream only this many characters are kept: the last ones, where a program says what went wrong. */
  maxOutputLength?: number
  /** How long the program has to end by itself once it is asked to. */
  graceMs?: number
  onOutput?(text: string): void
}

export interface ProgramResult {
  /** Null when a signal from outside ended it. */
  exitCode: number | null
  stdout: string
  stderr: string
}

const MAX_OUTPUT_LENGTH = 1024 * 1024
const GRACE_MS = 3 * SECOND

/**
 * Runs a program to its end, without a shell and without a window. Resolves whatever the exit code. Rejects when it
 * cannot start, and with `TIMEOUT` or `CANCELLED` once a program that had to be stopped is gone. A quit cancels it.
 */
export function runProgram(command: string, args: string[], options: RunOptions): Promise<ProgramResult> {
  const { timeoutMs, signal, maxOutputLength = MAX_OUTPUT_LENGTH, graceMs = GRACE_MS } = options
  const cancelled = () => new AppError('CANCELLED', `${command} was cancelled`)
  if (signal?.aborted) return Promise.reject(cancelled())

  return new Promise((resolve, reject) => {
    const child = spawn(command, args, { cwd: options.cwd, env: options.env, windowsHide: true })
    const output = { stdout: '', stderr: '' }
    const timers: NodeJS.Timeout[] = []
    let failure: Error | null = null

    const stop = (reason: Error) => {
      if (failure) return
      failure = reason
      child.kill('SIGTERM')
      timers.push(setTimeout(force, graceMs))
    }
    const force = () => {
      child.kill('SIGKILL')
      // A program that the child started may hold the pipes open for ever.
      child.stdout.destroy()
      child.stderr.destroy()
    }
    const cancel = () => stop(cancelled())
    trackChild(child, cancel)

    child.on('error', (error) => {
      failure ??= error
    })
    child.on('close', (exitCode) => {
      timers.forEach(clearTimeout)
      signal?.removeEventListener('abort', cancel)
      if (failure) reject(failure)
      else resolve({ exitCode, ...output })
    })
    for (const name of ['stdout', 'stderr'] as const) {
      child[name].setEncoding('utf8').on('error', stop)
      child[name].on('data', (text: string) => {
        output[name] = (output[name] + text).slice(-maxOutputLength)
        if (name === 'stdout') options.onOutput?.(text)
      })
    }
    // A program may end without reading its input; its exit code tells whether that was a failure.
    child.stdin.on('error', () => {}).end(options.input)

    signal?.addEventListener('abort', cancel)
    if (timeoutMs !== null) {
      timers.push(setTimeout(() => stop(new AppError('TIMEOUT', `${command} took over ${timeoutMs} ms`)), timeoutMs))
    }
  })
}
