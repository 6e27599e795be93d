import type { ByteRange } from '@renderer/lib/upload/unsent-ranges'
import {
  type ControlFrame,
  DEFAULT_RELAY_PARK_MS,
  PCM_BYTES_PER_MS,
  type ResumedFrame,
  type StreamFrame,
} from '@shared/cloud/relay'
import type { Milliseconds } from '@shared/time/durations'
import type { LivePcmTimeline } from './pcm-timeline'
import { framesBeforeReplay, isRelayResumeToken, type RelayResumeParams } from './resume'

/** Each stream counts its turns and its time from 0. This says where they belong in the recording. */
export interface StreamPosition {
  /** 0 for the first stream of a recording. */
  readonly epoch: number
  readonly offsetMs: Milliseconds
}

/** What the page knows of one stream at the relay. A stream can outlive several sockets. */
export class Upstream implements StreamPosition {
  readonly offsetMs: Milliseconds
  readonly beganAtMs = performance.now()
  relayResumeToken: string | null = null
  /** Set from the loss of a socket until the relay has resumed. `detachedAt` is on the wall clock. */
  resumeState: { attempts: number; detachedAt: number } | null = null
  /** The end of the sent sound that may not have arrived. It counts where the relay reports no progress. */
  undeliveredBytes = 0
  readonly #carried: Readonly<ByteRange>
  #relayParkMs = DEFAULT_RELAY_PARK_MS
  #framesReceived = 0
  #transcribedBytes: number | null = null

  constructor(
    readonly epoch: number,
    private readonly timeline: LivePcmTimeline,
  ) {
    this.#carried = timeline.beginFreshStream()
    this.offsetMs = this.#carried.start / PCM_BYTES_PER_MS
  }

  get hasParkExpired(): boolean {
    return this.resumeState !== null && Date.now() - this.resumeState.detachedAt >= this.#relayParkMs
  }

  note(frame: ControlFrame | StreamFrame): void {
    if (!('event' in frame)) this.#framesReceived++
    else if (frame.event === 'progress') this.#transcribedBytes = frame.transcribedBytes
    else if (frame.event === 'resumable' && isRelayResumeToken(frame.resumeToken)) {
      this.relayResumeToken = frame.resumeToken
      this.#setParkMs(frame.parkMs)
    }
  }

  /** The socket of the stream was lost. Returns whether the stream can be rejoined. */
  detach(): boolean {
    if (this.relayResumeToken) this.resumeState ??= { attempts: 0, detachedAt: Date.now() }
    return this.resumeState !== null
  }

  nextRejoin(): RelayResumeParams | null {
    if (!this.resumeState || !this.relayResumeToken) return null
    const counts = { frames: this.#framesReceived, sentBytes: this.timeline.streamBytes }
    return { kind: 'rejoin', token: this.relayResumeToken, attempt: ++this.resumeState.attempts, ...counts }
  }

  /** Returns null when the stream goes on, else why it can't. */
  resume(frame: ResumedFrame): string | null {
    const keptFrames = framesBeforeReplay(frame, this.#framesReceived)
    const problem = keptFrames === null ? 'frame_count' : this.timeline.rewindTo(frame.forwardedBytes)
    if (keptFrames === null || problem) {
      this.timeline.noteUnforwarded(frame.forwardedBytes)
      return problem
    }
    if (frame.framesUnrecoverable) {
      console.warn(
        `[Recording] Rejoin: ${frame.framesUnrecoverable} upstream frames were too old for the relay to replay`,
      )
    }
    this.#framesReceived = keptFrames
    this.#setParkMs(frame.parkMs)
    this.resumeState = null
    return null
  }

  /**
   * The stream ends without `Termination`: the sound at its end has no words, and is left to the save. Returns where
   * that begins, if the relay tells.
   */
  noteLostTail(): Milliseconds | null {
    if (this.#transcribedBytes === null) {
      this.timeline.noteTailLost(this.undeliveredBytes, this.#carried)
      return null
    }
    this.timeline.noteUnforwarded(this.#transcribedBytes, this.#carried)
    return this.#transcribedBytes / PCM_BYTES_PER_MS
  }

  #setParkMs(parkMs: unknown): void {
    if (typeof parkMs === 'number' && parkMs > 0) this.#relayParkMs = parkMs
  }
}
