import { spawn } from 'node:child_process'
import { Readable } from 'node:stream'
import { startTimeLimit } from '@node/waiting'
import { AppError } from '@shared/errors'
import { SECOND } from '@shared/time/durations'
import { killChild, trackChild } from './children'

export interface RunOptions {
  /** Null for work whose length depends on its input; such work takes a `signal`. */
  timeoutMs: number | null
  signal?: AbortSignal
  input?: string | Uint8Array | Readable
  cwd?: string
  env?: NodeJS.ProcessEnv
  /** Of each stream only this many characters are kept: the last ones, where a program says what went wrong. */
  maxOutputLength?: number
  /** How long the program has to end by itself once it is asked to. With 0 it is killed at once. */
  graceMs?: number
  /** Stops it, with `STALLED`, when it writes nothing to either stream for this long. */
  stallMs?: number
  /** For a program that starts others, as yt-dlp starts ffmpeg: they are stopped with it. */
  hasChildren?: boolean
  onStart?(pid: number): void
  /** Text as it comes, not cut at line ends: see `byLine`. */
  onOutput?(text: string): void
  onErrorOutput?(text: string): void
}

export interface ProgramResult {
  /** Null when a signal from outside ended it. */
  exitCode: number | null
  /** That signal. */
  signal?: NodeJS.Signals
  stdout: string
  stderr: string
}

const MAX_OUTPUT_LENGTH = 1024 * 1024
const GRACE_MS = 3 * SECOND
/** A process that hangs on a dead drive outlives even a kill. */
const KILL_WAIT_MS = 2 * SECOND

/**
 * Runs a program to its end, without a shell and without a window. Resolves whatever the exit code. Rejects when it
 * cannot start, and with `TIMEOUT`, `STALLED` or `CANCELLED` once a program that had to be stopped is gone.
 * A quit cancels it.
 */
export function runProgram(command: string, args: string[], options: RunOptions): Promise<ProgramResult> {
  const { timeoutMs, stallMs, signal, maxOutputLength = MAX_OUTPUT_LENGTH, graceMs = GRACE_MS } = options
  const cancelled = () => new AppError('CANCELLED', `${command} was cancelled`)
  if (signal?.aborted) return Promise.reject(cancelled())

  return new Promise((resolve, reject) => {
    const isGroup = Boolean(options.hasChildren) && process.platform !== 'win32'
    const child = spawn(command, args, { cwd: options.cwd, env: options.env, windowsHide: true, detached: isGroup })
    const output = { stdout: '', stderr: '' }
    const timers: NodeJS.Timeout[] = []
    let failure: Error | null = null

    const stop = (reason: Error) => {
      if (failure) return
      failure = reason
      if (graceMs === 0) return force()
      killChild(child, 'SIGTERM', isGroup)
      timers.push(setTimeout(force, graceMs))
    }
    const force = () => {
      killChild(child, 'SIGKILL', isGroup)
      timers.push(setTimeout(() => reject(failure), KILL_WAIT_MS))
      // A program that the child started may hold the pipes open for ever.
      child.stdout.destroy()
      child.stderr.destroy()
    }
    const cancel = () => stop(cancelled())
    const stallLimit = stallMs
      ? startTimeLimit(stallMs, () => stop(new AppError('STALLED', `${command} wrote nothing for ${stallMs} ms`)))
      : null
    const timeLimit =
      timeoutMs === null
        ? null
        : startTimeLimit(timeoutMs, () => stop(new AppError('TIMEOUT', `${command} took over ${timeoutMs} ms`)))
    trackChild(child, cancel)
    if (child.pid !== undefined) options.onStart?.(child.pid)

    child.on('error', (error) => {
      failure ??= error
    })
    child.on('close', (exitCode, exitSignal) => {
      for (const timer of timers) clearTimeout(timer)
      for (const limit of [stallLimit, timeLimit]) limit?.stop()
      signal?.removeEventListener('abort', cancel)
      if (failure) reject(failure)
      else resolve({ exitCode, signal: exitSignal ?? undefined, ...output })
    })
    for (const name of ['stdout', 'stderr'] as const) {
      child[name].setEncoding('utf8').on('error', stop)
      child[name].on('data', (text: string) => {
        output[name] = (output[name] + text).slice(-maxOutputLength)
        stallLimit?.restart()
        if (name === 'stdout') options.onOutput?.(text)
        else options.onErrorOutput?.(text)
      })
    }
    // A program may end without reading its input; its exit code tells whether that was a failure.
    child.stdin.on('error', () => {})
    if (options.input instanceof Readable) options.input.pipe(child.stdin)
    else child.stdin.end(options.input)

    signal?.addEventListener('abort', cancel)
  })
}

/** Turns a listener of whole lines into one for `onOutput` or `onErrorOutput`. Empty lines are left out. */
export function byLine(onLine: (line: string) => void): (text: string) => void {
  let unfinished = ''
  return (text) => {
    const lines = (unfinished + text).split(/[\r\n]/)
    unfinished = (lines.pop() ?? '').slice(-MAX_OUTPUT_LENGTH)
    for (const line of lines) if (line) onLine(line)
  }
}
