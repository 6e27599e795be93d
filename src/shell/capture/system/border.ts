import type { ChildProcess } from 'node:child_process'
import { killChild, trackChild } from '@node/processes/children'
import { byLine } from '@node/processes/run'
import { Emitter } from '@shared/events'
import { SECOND } from '@shared/time/durations'
import type { CaptureBorder, CaptureWindowState } from '../../api'
import { type BorderTarget, describeTarget } from '../sources'

const CHECK_INTERVAL_MS = 3 * SECOND
const MOST_LOSSES = 5

/**
 * A border that a program of the system draws. The program writes a line whenever the window begins to be visible,
 * minimised, hidden or gone, and ends with its input.
 */
export class ProgramBorder extends Emitter<{ 'window-state': [state: CaptureWindowState] }> implements CaptureBorder {
  readonly #timer: NodeJS.Timeout
  #program: ChildProcess | null = null
  #drawn = ''
  #lossCount = 0
  #windowState: CaptureWindowState = 'visible'

  constructor(
    private readonly target: BorderTarget,
    private readonly start: (target: string) => ChildProcess,
    checkIntervalMs = CHECK_INTERVAL_MS,
  ) {
    super()
    this.#timer = setInterval(() => this.#check(), checkIntervalMs).unref()
    this.#check()
  }

  remove(): void {
    clearInterval(this.#timer)
    this.#stop()
  }

  /** Starts the program again when it has ended, and when the screen has another place or size. */
  #check(): void {
    const { target } = this
    const wanted = describeTarget('window' in target ? target : { area: target.getArea() })
    if (wanted !== this.#drawn) this.#stop()
    if (this.#program || this.#windowState === 'gone' || this.#lossCount === MOST_LOSSES) return
    this.#drawn = wanted
    const program = this.start(wanted)
    this.#program = program
    trackChild(program)
    program.stdin?.on('error', () => {})
    program.stdout?.setEncoding('utf8').on(
      'data',
      byLine((line) => {
        if (program === this.#program) this.#tell(line.trim())
      }),
    )
    let complaint = ''
    program.stderr?.setEncoding('utf8').on('data', (text: string) => {
      complaint = (complaint + text).slice(-500)
    })
    program.on('error', (error) => {
      complaint = error.message
    })
    program.on('close', () => {
      if (program !== this.#program) return
      this.#program = null
      this.#lossCount++
      console.warn(`[Shell] the border round what is recorded has gone: ${complaint.trim()}`)
    })
  }

  #stop(): void {
    const program = this.#program
    this.#program = null
    if (!program) return
    program.stdin?.end()
    killChild(program, 'SIGTERM')
  }

  #tell(line: string): void {
    const state = (['visible', 'minimised', 'gone'] as const).find((each) => each === line)
    if (!state || state === this.#windowState) return
    this.#windowState = state
    this.emit('window-state', state)
  }
}
