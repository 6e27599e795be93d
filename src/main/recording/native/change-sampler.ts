/*
 * Runs an ffmpeg that grabs a region twice a second and writes small grey frames to its output,
 * without headers. The stream is cut by the fixed length of a frame, and only the newest whole one
 * is kept for the next sample. Each sample also puts off the idle timer. Once that runs out or
 * ffmpeg ends, the sampler reports a failure for good, and its owner has to make another.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { resolveFfmpegPath } from '@main/programs/ffmpeg-path'
import { killChild, trackChild } from '@node/processes/children'
import type { Rectangle } from '@shared/geometry'
import type { NativeChangeFrame } from '@shared/recordings/screen-session'
import { SECOND } from '@shared/time/durations'
import { buildGdigrabInputArgs } from './arguments'

const FRAME_RATE = 2
const FRAME_HEIGHT = 36
/** Nobody asks during a pause, nor once the screenshots are switched off. */
const IDLE_MS = 10 * SECOND

/** Small grey pictures of the recorded display, by which the automatic screenshots see that something has changed. */
export class ChangeSampler {
  readonly #child: ChildProcess
  readonly #width: number
  #unread = Buffer.alloc(0)
  #newest: Buffer | null = null
  #seq = 0
  #failure: string | null = null
  readonly #idle = setTimeout(() => this.stop(), IDLE_MS).unref()

  constructor(region: Rectangle, input = buildGdigrabInputArgs(region, FRAME_RATE, false)) {
    // Keeps the proportions, with an even width of at least 2: for 1920x1080, 1920 * 36 / 1080 is
    // 64.
    this.#width = Math.max(2, 2 * Math.round((region.width * FRAME_HEIGHT) / region.height / 2))
    const output = ['-vf', `fps=${FRAME_RATE},scale=${this.#width}:${FRAME_HEIGHT},format=gray`, '-f', 'rawvideo', '-']
    const args = ['-hide_banner', '-nostdin', '-loglevel', 'error', ...input, ...output]
    this.#child = spawn(resolveFfmpegPath(), args, { windowsHide: true })
    trackChild(this.#child, () => this.stop())
    this.#child.on('error', (error) => {
      this.#failure = error.message
    })
    // This also follows a kill by stop(). An earlier error keeps its own message.
    this.#child.once('exit', (code) => {
      this.#failure ??= `the sampler ended with code ${code}`
    })
    this.#child.stdout?.on('error', () => {}).on('data', (bytes: Buffer) => this.#read(bytes))
    this.#child.stderr?.on('error', () => {}).resume()
  }

  sample(): NativeChangeFrame {
    this.#idle.refresh()
    if (this.#failure) return { ok: false, error: this.#failure }
    if (!this.#newest) return { ok: false, pending: true, error: 'no frame yet' }
    return { ok: true, seq: this.#seq, width: this.#width, height: FRAME_HEIGHT, data: new Uint8Array(this.#newest) }
  }

  stop(): void {
    clearTimeout(this.#idle)
    killChild(this.#child, 'SIGKILL')
  }

  #read(bytes: Buffer): void {
    this.#unread = Buffer.concat([this.#unread, bytes])
    const length = this.#width * FRAME_HEIGHT
    const frames = Math.floor(this.#unread.length / length)
    if (frames === 0) return
    // Chunks do not end where frames do. At 64x36 a frame has 2304 bytes, so 5000 bytes hold two:
    // the second becomes the newest, and 392 bytes wait for the next chunk.
    this.#newest = this.#unread.subarray((frames - 1) * length, frames * length)
    this.#unread = this.#unread.subarray(frames * length)
    this.#seq += frames
  }
}
