/*
 * Delays microphone and reference by a fixed number of samples, which gives the worker time to
 * clean the sound in between. `process` writes the input into rings, reads the output from further
 * back, and then sends the frames that have become complete. Replies come in through the port and
 * fill the ring of cleaned sound. The state goes from waiting to running on connection, and to
 * failed for good at the first fault. The delay is the same in all three, so a change of state
 * does not shift the sound.
 */
import { errorMessage } from '@shared/errors'
import { type EchoProcessor, finiteAt, type Post, type Quantum } from '../processor'
import { AEC3_BRIDGE_DELAY_SAMPLES, type ToProcessor } from '../protocol'
import { type Aec3Frame, FRAME } from './protocol'

/** Holds more than the longest delay and the stall limit together. */
const RING = 2 ** 17
/**
 * Works as a modulo because `RING` is a power of two, also for negative positions.
 */
const MASK = RING - 1
const DEFAULT_DELAY_SAMPLES = AEC3_BRIDGE_DELAY_SAMPLES
const MIN_DELAY_SAMPLES = 1440
const MAX_DELAY_SAMPLES = 24_000
const STALL_SAMPLES = 48_000
const MAX_IN_FLIGHT = 200
const MAX_SPARE_FRAMES = 8

export interface BridgeOptions {
  delaySamples?: number
}

export type FramePort = Pick<MessagePort, 'postMessage' | 'close' | 'onmessage'>

/**
 * Sends frames to the AEC3 worker and puts its replies back into the stream at a fixed delay. Where a reply is late or
 * missing, the raw microphone takes its place. Positions count samples since the start.
 */
export class Aec3BridgeProcessor implements EchoProcessor {
  readonly #delay: number
  readonly #mic = new Float32Array(RING)
  readonly #ref = new Float32Array(RING)
  readonly #clean = new Float32Array(RING)
  readonly #spareFrames: Float32Array<ArrayBuffer>[] = []
  #state: 'waiting' | 'running' | 'failed' = 'waiting'
  #port: FramePort | undefined
  #latency = 0
  #written = 0
  /** The position of the first sample of frame 0. From there up to `#cleanTo`, `#clean` is filled. */
  #base = 0
  #cleanTo = 0
  #seqSent = 0
  #seqDone = 0
  #progressAt = 0

  constructor(
    private readonly post: Post,
    { delaySamples }: BridgeOptions = {},
  ) {
    // A missing or non-finite value gives the default; others are rounded and clamped, so 100
    // becomes 1440 and 50 000 becomes 24 000.
    const delay = Math.round(finiteOr(delaySamples, DEFAULT_DELAY_SAMPLES))
    this.#delay = Math.max(MIN_DELAY_SAMPLES, Math.min(MAX_DELAY_SAMPLES, delay))
  }

  onMessage(message: ToProcessor): void {
    if (message.type === 'aec3-connect' && message.port) this.connect(message.port, message.latencySamples)
    if (message.type === 'aec3-failed') this.#fail(message.message || 'aec3-worker-failed')
  }

  connect(port: FramePort, latencySamples: number): void {
    if (this.#state !== 'waiting') return
    this.#state = 'running'
    this.#port = port
    this.#latency = Math.max(0, Math.round(finiteOr(latencySamples, 0)))
    // Frame 0 begins with the next sample to be written. The cleaned range starts out empty, so
    // the output stays raw until a reply arrives.
    this.#base = this.#cleanTo = this.#progressAt = this.#written
    port.onmessage = ({ data }) => this.#onEngineMessage(data)
  }

  process({ microphone, reference, cleanedOut, referenceOut }: Quantum): number {
    let raw = 0
    for (let at = 0; at < cleanedOut.length; at++, this.#written++) {
      this.#mic[this.#written & MASK] = finiteAt(microphone, at)
      this.#ref[this.#written & MASK] = finiteAt(reference, at)
      // With a delay of 1440, writing sample 2000 plays sample 560. Before sample 1440 the
      // position is negative and meets slots that are still zero, which gives silence. Both
      // outputs use this one position and so stay aligned.
      const position = this.#written - this.#delay
      const isCleaned = this.#state === 'running' && position >= this.#base && position < this.#cleanTo
      cleanedOut[at] = (isCleaned ? this.#clean : this.#mic)[position & MASK] ?? 0
      referenceOut[at] = this.#ref[position & MASK] ?? 0
      if (!isCleaned) raw++
    }
    // Frame n is complete once the start of frame n + 1 has been reached. One call may complete
    // several frames or none.
    while (this.#state === 'running' && this.#startOf(this.#seqSent + 1) <= this.#written) this.#send()
    // Time is counted in processed samples, not by a clock, and only while a reply is due.
    if (this.#seqSent > this.#seqDone && this.#written - this.#progressAt >= STALL_SAMPLES) {
      this.#fail('aec3-worker-stalled')
    }
    return raw
  }

  describe() {
    return { state: this.#state }
  }

  #startOf(seq: number): number {
    return this.#base + seq * FRAME
  }

  #send(): void {
    const inFlight = this.#seqSent - this.#seqDone
    // A worker that keeps replying, but slower than the sound comes, never catches up.
    if (inFlight >= MAX_IN_FLIGHT) {
      this.#fail('aec3-worker-behind')
      return
    }
    // The stall limit runs from the oldest unanswered frame, not from a reply long before it.
    if (inFlight === 0) this.#progressAt = this.#written

    // The first half carries the microphone, the second the reference.
    const buf = this.#spareFrames.pop() ?? new Float32Array(2 * FRAME)
    const start = this.#startOf(this.#seqSent)
    for (let at = 0; at < FRAME; at++) {
      buf[at] = this.#mic[(start + at) & MASK] ?? 0
      buf[FRAME + at] = this.#ref[(start + at) & MASK] ?? 0
    }
    try {
      // The transfer takes the buffer away from this thread. It can be filled again only after a
      // reply has brought it back.
      this.#port?.postMessage({ seq: this.#seqSent++, buf } satisfies Aec3Frame, [buf.buffer])
    } catch (error) {
      this.#fail(`aec3-post-failed: ${errorMessage(error)}`)
    }
  }

  #onEngineMessage(reply: Partial<Aec3Frame> | null): void {
    if (this.#state !== 'running') return
    const buf = reply?.buf
    // Replies must come in the order of sending, without gaps, since their place in the stream is
    // worked out from `#seqDone`.
    if (!(buf instanceof Float32Array) || buf.length < FRAME || reply?.seq !== this.#seqDone) {
      this.#fail('aec3-bad-reply')
      return
    }
    // The canceller's output lags by `#latency`, so a reply is stored that much earlier. With a
    // latency of 10, frame 0 starts at `#base` - 10, and the loop skips the 10 samples that lie
    // before `#base`.
    const start = this.#startOf(this.#seqDone) - this.#latency
    for (let at = Math.max(0, this.#base - start); at < FRAME; at++) this.#clean[(start + at) & MASK] = buf[at] ?? 0
    this.#cleanTo = Math.max(this.#cleanTo, start + FRAME)
    this.#seqDone++
    this.#progressAt = this.#written
    // A shorter buffer can still serve as a reply, but could not hold the next frame.
    if (buf.length === 2 * FRAME && this.#spareFrames.length < MAX_SPARE_FRAMES) this.#spareFrames.push(buf)
  }

  /**
   * Posts one fault at most, as the state is set first and never left. `process` then goes on with
   * the raw microphone.
   */
  #fail(message: string): void {
    if (this.#state === 'failed') return
    this.#state = 'failed'
    this.#port?.close()
    this.#port = undefined
    this.post({ type: 'aec-fault', reason: 'exception', message })
  }
}

function finiteOr(value: number | undefined, fallback: number): number {
  return value !== undefined && Number.isFinite(value) ? value : fallback
}
