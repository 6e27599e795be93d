import { type ChildProcess, spawn } from 'node:child_process'
import { stat } from 'node:fs/promises'
import { setTimeout as delay } from 'node:timers/promises'
import { resolveFfmpegPath } from '@main/programs/ffmpeg-path'
import { createLogger } from '@node/log'
import { killChild, trackChild } from '@node/processes/children'
import { deferred } from '@shared/deferred'
import { AppError } from '@shared/errors'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { buildFfmpegCaptureArgs, type CaptureLine } from './arguments'
import { lastLines, parseCaptureStart, parseFfmpegFrameCount, parseFfmpegTimeSeconds } from './output'

const log = createLogger('ScreenRecordingManager')

/** An encoder may have much left to write. ffmpeg is forced only when nothing changes any more. */
const STALLED_MS = 30 * SECOND
const LOOK_EVERY_MS = SECOND
const KILL_WAIT_MS = 2 * SECOND
const ERROR_TAIL_LENGTH = 4000
const NOTICEABLE_CLOCK_CHANGE_MS = SECOND

/** One recording of a display by ffmpeg. It is never started again. */
export class FfmpegScreenCapture {
  readonly #child: ChildProcess
  /** When it took its first picture. */
  startedAt: Milliseconds = Date.now()
  /** Resolves with the exit code; null when a signal ended it or it did not start. */
  readonly #exit: Promise<number | null>
  readonly #lost = deferred()
  readonly #running = deferred<boolean>()
  readonly #firstFrame = deferred<boolean>()
  #errorTail = ''
  #isRunning = false
  #isEnding = false
  readonly #clockAtStart = readClockSetting()

  constructor(private readonly line: CaptureLine) {
    this.#child = spawn(resolveFfmpegPath(), ['-hide_banner', ...buildFfmpegCaptureArgs(line)], { windowsHide: true })
    trackChild(this.#child, () => this.#askToEnd())
    this.#exit = new Promise((resolve) => {
      this.#child.once('error', (error) => {
        this.#errorTail += error.message
        resolve(null)
      })
      this.#child.once('exit', resolve)
    })
    void this.#exit.then((code) => {
      this.#running.resolve(false)
      this.#firstFrame.resolve(false)
      if (this.#isEnding) return
      log.error(`the capture of the display ended by itself (code ${code}): ${this.failure}`)
      this.#lost.resolve()
    })
    this.#child.stdin?.on('error', () => {})
    this.#child.stdout?.on('error', () => {}).resume()
    this.#child.stderr?.setEncoding('utf8').on('error', () => {})
    this.#child.stderr?.on('data', (text: string) => this.#read(text))
  }

  /** Resolves when it ends although nobody asked for that. */
  get lost(): Promise<void> {
    return this.#lost.promise
  }

  get failure(): string {
    return lastLines(this.#errorTail)
  }

  /** False when ffmpeg ended first, or says nothing for so long. */
  waitForCaptureEvidence(timeoutMs: Milliseconds): Promise<boolean> {
    return Promise.race([this.#running.promise, delay(timeoutMs, false, { ref: false })])
  }

  waitForFirstFrame(timeoutMs: Milliseconds): Promise<boolean> {
    return Promise.race([this.#firstFrame.promise, delay(timeoutMs, false, { ref: false })])
  }

  /** Resolves with the whole film. */
  async stop(): Promise<string> {
    this.#askToEnd()
    let state = ''
    let unchangedMs = 0
    const hasEnded = async () =>
      (await Promise.race([this.#exit.then(() => 'ended'), delay(LOOK_EVERY_MS)])) === 'ended'
    // On a dead drive it outlives even the kill.
    while (unchangedMs < STALLED_MS + KILL_WAIT_MS && !(await hasEnded())) {
      const { size = 0, mtimeMs = 0 } = (await stat(this.line.outputPath).catch(() => null)) ?? {}
      const next = `${size} ${mtimeMs} ${this.#errorTail}`
      unchangedMs = next === state ? unchangedMs + LOOK_EVERY_MS : 0
      state = next
      if (unchangedMs === STALLED_MS) killChild(this.#child, 'SIGKILL')
    }
    if (!(await stat(this.line.outputPath).catch(() => null))?.size) {
      throw new AppError('CAPTURE_FAILED', `The display was not recorded: ${this.failure}`)
    }
    return this.line.outputPath
  }

  /** For a capture that gives no frames: it would not read the request to end. Its file can then be used again. */
  async abort(reason: string): Promise<void> {
    log.warn(`the capture of the display is given up: ${reason}`)
    this.#isEnding = true
    killChild(this.#child, 'SIGKILL')
    await Promise.race([this.#exit, delay(KILL_WAIT_MS, null, { ref: false })])
  }

  /** ffmpeg then finishes its film, which a signal would not let it do on Windows. */
  #askToEnd(): void {
    if (this.#isEnding) return
    this.#isEnding = true
    this.#child.stdin?.end('q')
  }

  #read(text: string): void {
    this.#errorTail = (this.#errorTail + text).slice(-ERROR_TAIL_LENGTH)
    if (/error|fail|invalid/i.test(text)) log.warn(`[${this.line.input.backend}] ${text.trim()}`)
    if (!this.#isRunning && parseFfmpegTimeSeconds(text) !== null) {
      this.#isRunning = true
      this.startedAt = parseCaptureStart(this.#errorTail) ?? Date.now()
      this.#running.resolve(true)
    }
    if ((parseFfmpegFrameCount(text) ?? 0) > 0) this.#firstFrame.resolve(true)
    // ffmpeg times its frames by the computer's clock: set back, it drops all of them until that has caught up.
    if (Math.abs(readClockSetting() - this.#clockAtStart) > NOTICEABLE_CLOCK_CHANGE_MS) this.#child.stdin?.end('q')
  }
}

/** Stays the same until somebody sets the clock of the computer. */
function readClockSetting(): Milliseconds {
  return Date.now() - performance.now()
}
