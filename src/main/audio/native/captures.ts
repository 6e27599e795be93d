import type { ChildProcessWithoutNullStreams } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { type HelperEvent, nativeEvent, nativePcm } from '@bridge/namespaces/native-system-audio'
import { watchDocument } from '@main/window/document-loss'
import { safeSend } from '@main/window/push'
import { createLogger } from '@node/log'
import { killChild, trackChild } from '@node/processes/children'
import { byLine } from '@node/processes/run'
import type { Unsubscribe } from '@shared/events'
import { SECOND } from '@shared/time/durations'
import type { ShellPage } from '@shell/api'
import { PcmFramer, parseHelperLine } from './helper-program'

const log = createLogger('SystemAudio')

const STOP_KILL_AFTER_MS = 3 * SECOND
const SWEEP_MS = 10 * SECOND
/** A helper tells its level every five seconds, also that of silence. After a sleep the first sweep comes too early. */
const MAX_QUIET_SWEEPS = 2
const BYTES_PER_SAMPLE = 4

interface Capture {
  id: string
  program: ChildProcessWithoutNullStreams
  owner: ShellPage
  hasStarted: boolean
  isStopping: boolean
  /** Since it last wrote anything. */
  quietSweeps: number
  stopWatchingOwner: Unsubscribe
}

/** The helpers that run. Each feeds one page, and ends with that page's document. */
export class NativeCaptures {
  readonly #captures = new Map<string, Capture>()
  #sweep: NodeJS.Timeout | undefined

  constructor(private readonly stopKillAfterMs = STOP_KILL_AFTER_MS) {}

  /** Resolves with the id of the capture. Rejects when the program cannot be started. */
  async start(owner: ShellPage, program: ChildProcessWithoutNullStreams): Promise<string> {
    const id = randomUUID()
    this.#trackCapture({
      id,
      program,
      owner,
      hasStarted: false,
      isStopping: false,
      quietSweeps: 0,
      stopWatchingOwner: watchDocument(owner, (reason) => {
        log.info(`${id}: its page went away (${reason})`)
        this.stopNativeCapture(id)
      }),
    })
    await once(program, 'spawn')
    return id
  }

  /** False for an unknown id. */
  stopNativeCapture(id: string): boolean {
    const capture = this.#captures.get(id)
    if (!capture) return false
    if (capture.isStopping) return true
    const { program, stopWatchingOwner } = capture
    capture.isStopping = true
    stopWatchingOwner()
    log.info(`${id} stopping (pid ${program.pid ?? '?'})`)
    program.stdin.end()
    setTimeout(() => {
      if (program.exitCode !== null || program.signalCode !== null) return
      log.warn(`${id} has not exited ${this.stopKillAfterMs} ms after its input closed; killing it`)
      killChild(program, 'SIGKILL')
    }, this.stopKillAfterMs).unref()
    return true
  }

  /** For a page that has just loaded. Returns how many its predecessor left behind. */
  releaseOwner(page: ShellPage): number {
    const count = this.#stopWhere(({ owner }) => owner === page)
    if (count > 0) log.warn(`a fresh page released ${count} helper(s) left by its previous page`)
    return count
  }

  stopAll(): void {
    this.#stopWhere(() => true)
  }

  /** Returns how many were stopped. */
  sweepOrphanedCaptures(): number {
    return this.#stopWhere(({ id, owner }) => {
      if (!owner.isDestroyed()) return false
      log.warn(`${id}: owner window is gone; stopped by the sweep`)
      return true
    })
  }

  /** The page would go on recording silence. Returns how many were stopped. */
  stopHungCaptures(): number {
    return this.#stopWhere((capture) => {
      if (!capture.hasStarted || ++capture.quietSweeps <= MAX_QUIET_SWEEPS) return false
      log.warn(`${capture.id}: the helper hangs`)
      report(capture, { event: 'error', stage: 'capture', message: 'The helper hangs' })
      return true
    })
  }

  #stopWhere(isWanted: (capture: Capture) => boolean): number {
    const stopped = [...this.#captures.values()].filter((capture) => !capture.isStopping && isWanted(capture))
    for (const { id } of stopped) this.stopNativeCapture(id)
    return stopped.length
  }

  #trackCapture(capture: Capture): void {
    const { id, program } = capture
    this.#captures.set(id, capture)
    this.#sweep ??= setInterval(() => {
      this.sweepOrphanedCaptures()
      this.stopHungCaptures()
    }, SWEEP_MS).unref()
    trackChild(program, () => program.stdin.end())

    const onLine = (line: string) => {
      capture.quietSweeps = 0
      const event = parseHelperLine(line)
      if (!event) return
      if (event.event === 'started' && !capture.hasStarted) {
        capture.hasStarted = true
        pushFrames(capture, event.channels)
      }
      report(capture, event)
    }
    program.stdin.on('error', () => {})
    program.stdout.on('error', () => {})
    program.stderr.on('error', () => {})
    program.stderr.setEncoding('utf8').on('data', byLine(onLine))
    program.on('error', (error) => this.#forget(capture, error.message))
    // Without a reader the output would never count as closed.
    program.on('exit', () => program.stdout.resume())
    program.on('close', (code, signal) => this.#forget(capture, `exited (${signal ?? `code ${code}`})`))
  }

  /** The page must learn of an end that it did not ask for: it goes back to the browser's loopback then. */
  #forget(capture: Capture, how: string): void {
    if (!this.#captures.delete(capture.id)) return
    capture.stopWatchingOwner()
    if (!capture.isStopping) {
      log.warn(`${capture.id}: the helper ${how}`)
      report(capture, { event: 'error', stage: 'exit', message: `The helper ${how}` })
    }
    if (this.#captures.size > 0) return
    clearInterval(this.#sweep)
    this.#sweep = undefined
  }
}

function report({ id, owner }: Capture, event: HelperEvent): void {
  safeSend(owner, nativeEvent, id, event)
}

/** Not before the helper has told its format: until then the sound waits in the pipe. */
function pushFrames(capture: Capture, channels: number): void {
  const { id, program, owner } = capture
  const framer = new PcmFramer(channels * BYTES_PER_SAMPLE)
  program.stdout.on('data', (chunk: Buffer) => {
    capture.quietSweeps = 0
    const frames = framer.push(chunk)
    if (frames) safeSend(owner, nativePcm, id, frames)
  })
}
