import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import { setTimeout as sleep } from 'node:timers/promises'
import { killChild, trackChild } from '@node/processes/children'
import { runSourceArgs } from '@node/processes/powershell'
import type { Size } from '@shared/geometry'
import { SECOND } from '@shared/time/durations'
import type { Bitmap, CaptureBorder } from '../../api'
import {
  type BorderTarget,
  type CaptureTarget,
  describeTarget,
  type ListedWindow,
  type SystemWindows,
} from '../sources'
import { ProgramBorder } from './border'

const ANSWER_TIMEOUT_MS = 20 * SECOND
/** PowerShell needs seconds to compile the program. */
const IDLE_MS = 60 * SECOND

const SHARING_BAR_TIMEOUT_MS = 20 * SECOND
const SHARING_BAR_INTERVAL_MS = 250

const BEHIND_THE_TITLE_BAR = ' '.repeat(200)

export interface WindowsDesktopOptions {
  /** Of `OtherWindows.cs`. */
  sourcePath: string
  /** The browser picks the window by itself whose title has it. */
  captureMark: string
  getBrowserPid(): number | undefined
  startPowerShell?(args: string[]): ChildProcessWithoutNullStreams
}

interface Question {
  resolve(answer: string): void
  reject(error: Error): void
}

/** Asks a program of ours, `resources/OtherWindows.cs`, which runs for as long as it is of use. */
export class WindowsDesktop implements SystemWindows {
  #program: ChildProcessWithoutNullStreams | null = null
  /** Answers come in the order of the questions. */
  #questions: Question[] = []
  #idle: NodeJS.Timeout | undefined

  constructor(private readonly options: WindowsDesktopOptions) {}

  async listWindows(): Promise<ListedWindow[]> {
    const windows = (await this.#ask('list')).split(' ').filter(Boolean)
    return windows.map((window) => {
      const [id, title = ''] = window.split(':')
      return { id: Number(id), title: Buffer.from(title, 'base64').toString() }
    })
  }

  takeThumbnails(targets: CaptureTarget[], { width, height }: Size): Promise<(Bitmap | null)[]> {
    const take = (target: CaptureTarget) => this.#ask(`picture ${width} ${height} ${describeTarget(target)}`)
    return Promise.all(targets.map((target) => take(target).then(readPicture)))
  }

  showBorder(target: BorderTarget, rgb: number): CaptureBorder {
    const colour = rgb.toString(16).padStart(6, '0')
    return new ProgramBorder(target, (place) => this.#start([place, colour]))
  }

  async markForCapture(window: number | null): Promise<() => Promise<unknown>> {
    if (window === null) return async () => {}
    const text = Buffer.from(BEHIND_THE_TITLE_BAR + this.options.captureMark).toString('base64')
    if ((await this.#ask(`mark ${window} ${text}`)) !== 'ok') throw new Error('Its title cannot be changed')
    return () => this.#ask('unmark')
  }

  async hideSharingBar(captureBegins: Promise<unknown>): Promise<void> {
    await captureBegins
    const deadline = performance.now() + SHARING_BAR_TIMEOUT_MS
    const hide = () => this.#ask(`hide-sharing-bar ${this.options.getBrowserPid()}`).catch(() => '')
    while ((await hide()) !== 'ok' && performance.now() < deadline) await sleep(SHARING_BAR_INTERVAL_MS)
  }

  #start(args: string[]): ChildProcessWithoutNullStreams {
    const assemblies = ['System.Drawing', 'System.Windows.Forms']
    return (this.options.startPowerShell ?? startPowerShell)(
      runSourceArgs(this.options.sourcePath, 'Quorvel.OtherWindows', args, { apartment: 'STA', assemblies }),
    )
  }

  async #ask(question: string): Promise<string> {
    this.#program ??= this.#open()
    const program = this.#program
    clearTimeout(this.#idle)
    const answer = new Promise<string>((resolve, reject) => this.#questions.push({ resolve, reject }))
    program.stdin.write(`${question}\n`)
    const timer = setTimeout(() => killChild(program, 'SIGKILL'), ANSWER_TIMEOUT_MS).unref()
    try {
      return await answer
    } finally {
      clearTimeout(timer)
      if (this.#questions.length === 0) this.#idle = setTimeout(() => this.#letGo(program), IDLE_MS).unref()
    }
  }

  #open(): ChildProcessWithoutNullStreams {
    const program = this.#start([])
    const questions: Question[] = []
    this.#questions = questions
    let complaint = ''
    const end = (how: string) => {
      this.#letGo(program)
      for (const { reject } of questions.splice(0)) reject(new Error(`The list of windows ${how}: ${complaint.trim()}`))
    }
    trackChild(program, () => program.stdin.end())
    program.stdin.on('error', () => {})
    // A picture is one line, however large it is.
    createInterface({ input: program.stdout }).on('line', (line) => {
      if (line.startsWith('=')) questions.shift()?.resolve(line.slice(1))
    })
    program.stderr.setEncoding('utf8').on('data', (text: string) => {
      complaint = (complaint + text).slice(-500)
    })
    program.on('error', ({ message }) => end(`could not be opened: ${message}`))
    program.on('close', () => end('has ended'))
    return program
  }

  #letGo(program: ChildProcessWithoutNullStreams): void {
    program.stdin.end()
    if (this.#program === program) this.#program = null
  }
}

/** Null for a window that gives none. */
function readPicture(answer: string): Bitmap | null {
  const [, width, height, pixels = ''] = answer.match(/^(\d+)x(\d+):(.+)$/) ?? []
  return pixels
    ? { width: Number(width), height: Number(height), scale: 1, pixels: Buffer.from(pixels, 'base64') }
    : null
}

function startPowerShell(args: string[]): ChildProcessWithoutNullStreams {
  return spawn('powershell.exe', args, { windowsHide: true })
}
