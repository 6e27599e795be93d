/*
 * Reads images on Windows by writing them to the input of one helper process and matching the JSON
 * lines that come back by id. The engine starts a helper for the first image, waits until it is
 * ready, and forgets it after idle time, a timeout or a stop; the next image then starts another.
 * The helper reports such changes through callbacks. Once the engine has stored an
 * `OcrUnavailableError`, every later call throws it without starting a program.
 */
import type { ChildProcessWithoutNullStreams } from 'node:child_process'
import { killChild, trackChild } from '@node/processes/children'
import { byLine } from '@node/processes/run'
import { MINUTE, type Milliseconds, SECOND } from '@shared/time/durations'
import { type OcrEngine, OcrUnavailableError, type RecognisedText } from './engine'
import { parseHelperLine } from './windows-program'

interface TimeLimits {
  /** Until the helper says that it is ready. */
  start: Milliseconds
  /** For one image. */
  recognize: Milliseconds
  /** Without an image, before the helper is let go. */
  idle: Milliseconds
}

interface Request {
  resolve(read: RecognisedText): void
  reject(error: Error): void
  timer: NodeJS.Timeout
}

const TIME_LIMITS: TimeLimits = { start: 30 * SECOND, recognize: MINUTE, idle: 30 * SECOND }

/** A recording stops the helper whenever it starts, so one stop says nothing about the computer. */
const MAX_KILLED_BEFORE_READY = 3

const MAX_ERROR_OUTPUT = 300

/** Reads images with a helper program that is started once and kept while there is work. */
export class WindowsOcrEngine implements OcrEngine {
  readonly kind = 'windows-media-ocr'
  #helper: Helper | null = null
  #unavailable: OcrUnavailableError | null = null
  #requestCount = 0
  #killedBeforeReady = 0

  constructor(
    private readonly startProgram: () => ChildProcessWithoutNullStreams,
    private readonly limits = TIME_LIMITS,
  ) {}

  async recognize(image: Uint8Array): Promise<RecognisedText> {
    if (this.#unavailable) throw this.#unavailable
    this.#helper ??= this.#startHelper()
    const helper = this.#helper
    // Images that arrive during the start all wait here for the same helper.
    await helper.ready
    return helper.recognize(`i${++this.#requestCount}`, image)
  }

  stop(): void {
    this.#helper?.kill()
  }

  #startHelper(): Helper {
    const helper: Helper = new Helper(this.startProgram(), this.limits, {
      onReady: () => {
        this.#killedBeforeReady = 0
      },
      onUnavailable: (error) => {
        this.#unavailable = error
      },
      onLeave: () => {
        // A killed helper reports again when its process closes, and by then a new one may have
        // taken its place. Without the comparison, that late report would discard the new one.
        if (this.#helper === helper) this.#helper = null
      },
      onGoneBeforeReady: (message, wasKilled) => {
        // A helper that said why it is unavailable exits right after, and its exit must not
        // replace that reason.
        if (this.#unavailable) return this.#unavailable
        // Dying by itself before being ready is final at once. Kills have to add up to three
        // without a ready helper in between: two kills, a ready helper and another kill leave the
        // count at one.
        if (!wasKilled) this.#unavailable = new OcrUnavailableError('failed', message)
        else if (++this.#killedBeforeReady >= MAX_KILLED_BEFORE_READY) {
          const times = `${this.#killedBeforeReady} times in a row`
          this.#unavailable = new OcrUnavailableError('failed', `OCR helper did not become ready ${times}: ${message}`)
        }
        return this.#unavailable
      },
    })
    return helper
  }
}

interface HelperEvents {
  onReady(): void
  onUnavailable(error: OcrUnavailableError): void
  /** It takes no more images. */
  onLeave(): void
  /** Returns the error of the engine, when it will not work at all. */
  onGoneBeforeReady(message: string, wasKilled: boolean): OcrUnavailableError | null
}

/** One run of the program. */
class Helper {
  readonly ready: Promise<void>
  #becomeReady = { resolve: () => {}, reject: (_error: Error) => {} }
  readonly #startTimer: NodeJS.Timeout
  readonly #requests = new Map<string, Request>()
  #idleTimer: NodeJS.Timeout | undefined
  #language: string | null = null
  #errorOutput = ''
  #isReady = false
  #wasKilled = false
  #failure: Error | null = null

  constructor(
    private readonly program: ChildProcessWithoutNullStreams,
    private readonly limits: TimeLimits,
    private readonly events: HelperEvents,
  ) {
    this.ready = new Promise((resolve, reject) => {
      this.#becomeReady = { resolve, reject }
    })
    this.#startTimer = setTimeout(() => this.kill(), limits.start).unref()

    trackChild(program, () => this.kill())
    // Writing to a helper that has died emits an error here, which Node would throw without a
    // listener. The images themselves are rejected when the process closes.
    program.stdin.on('error', () => {})
    program.stdout.setEncoding('utf8').on(
      'data',
      byLine((line) => this.#onLine(line)),
    )
    program.stderr.setEncoding('utf8').on('data', (text: string) => {
      this.#errorOutput = (this.#errorOutput + text).slice(0, MAX_ERROR_OUTPUT)
    })
    program.on('error', ({ message }) => this.#onGone(`could not be started: ${message}`))
    // `close` comes after the output streams have ended, so the last answers and the error output
    // have been read by then.
    program.on('close', (code, signal) =>
      this.#onGone(signal || this.#wasKilled ? 'exited (signal)' : `exited (code ${code})`),
    )
  }

  recognize(id: string, image: Uint8Array): Promise<RecognisedText> {
    // A request added after the helper is gone would find nobody left to reject it.
    if (this.#failure) return Promise.reject(this.#failure)
    clearTimeout(this.#idleTimer)
    return new Promise((resolve, reject) => {
      // The time runs from the sending, so it includes the wait behind earlier images, which the
      // helper reads one by one.
      const timer = setTimeout(() => {
        // Removed and rejected before the kill, so this image reports the timeout while the others
        // in the helper fail with its exit.
        this.#requests.delete(id)
        reject(new Error('OCR timed out'))
        this.kill()
      }, this.limits.recognize).unref()
      this.#requests.set(id, { resolve, reject, timer })
      this.program.stdin.write(`${id}\t${Buffer.from(image).toString('base64')}\n`)
    })
  }

  kill(): void {
    this.#wasKilled = true
    // The engine forgets the helper before the process is dead, so an image that comes next does
    // not go to a dying one.
    this.events.onLeave()
    killChild(this.program, 'SIGKILL')
  }

  #onLine(text: string): void {
    const line = parseHelperLine(text)
    if (!line) return
    if ('event' in line) {
      clearTimeout(this.#startTimer)
      if (line.event === 'unavailable') {
        const error = new OcrUnavailableError(line.reason, line.message)
        this.events.onUnavailable(error)
        this.#becomeReady.reject(error)
        return
      }
      this.#isReady = true
      this.#language = line.language
      this.events.onReady()
      this.#becomeReady.resolve()
      return
    }
    const request = this.#requests.get(line.id)
    // An answer can still arrive for an image that has already timed out.
    if (!request) return
    this.#requests.delete(line.id)
    clearTimeout(request.timer)
    if (line.ok) request.resolve({ text: line.text, language: this.#language })
    else request.reject(new Error(line.error))
    // Idle time starts with the last open answer, and the next image clears the timer.
    if (this.#requests.size === 0) this.#idleTimer = setTimeout(() => this.#letGo(), this.limits.idle).unref()
  }

  /** It ends by itself when its input does. */
  #letGo(): void {
    // Forgotten first, so that no new image is written to an input that has ended.
    this.events.onLeave()
    this.program.stdin.end()
  }

  #onGone(how: string): void {
    // A failed start can emit both `error` and `close`; the first one decides the message.
    if (this.#failure) return
    const output = this.#errorOutput.trim()
    const failure = new Error(`OCR helper ${how}${output && `: ${output}`}`)
    this.#failure = failure
    clearTimeout(this.#startTimer)
    clearTimeout(this.#idleTimer)
    this.events.onLeave()
    if (!this.#isReady) {
      // The lasting error of the engine goes first. With the plain failure instead, the next image
      // may try a new helper.
      this.#becomeReady.reject(this.events.onGoneBeforeReady(failure.message, this.#wasKilled) ?? failure)
    }
    for (const { reject, timer } of this.#requests.values()) {
      clearTimeout(timer)
      reject(failure)
    }
    this.#requests.clear()
  }
}
