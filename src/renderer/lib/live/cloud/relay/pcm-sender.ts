import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { PCM_BYTES_PER_MS } from '@shared/cloud/relay'
import { SECOND } from '@shared/time/durations'
import type { LivePcmTimeline, PcmChunk } from './pcm-timeline'
import { isOpen, type RelaySocket, sendFrame } from './relay-socket'

/** Held sound is sent at this multiple of real time, so that it does not run far ahead of the recognizer. */
const PCM_DRAIN_RATE = 2
const PCM_DRAIN_TICK_MS = 100

/** Sends captured sound in its order: at once while a stream is live, and afterwards what had to wait. */
export class PcmSender {
  /** Over all streams of the recording. */
  chunksSent = 0
  #liveStreamSocket: RelaySocket | null = null
  #drain: { timer: ReturnType<typeof setInterval>; budgetBytes: number; lastTickAt: number } | null = null
  #endsTurnAfterDrain = false

  constructor(
    private readonly timeline: LivePcmTimeline,
    private readonly sessionId: string,
  ) {}

  get readyLiveSocket(): RelaySocket | null {
    return isOpen(this.#liveStreamSocket) ? this.#liveStreamSocket : null
  }

  attach(socket: RelaySocket, epoch: number): void {
    this.#liveStreamSocket = socket
    if (this.timeline.heldCount === 0) return
    this.#reportHeldAudio(epoch)
    this.#startPcmDrain()
  }

  detach(): void {
    this.#liveStreamSocket = null
    this.#endsTurnAfterDrain = false
    this.#stopPcmDrain()
  }

  capture(chunk: PcmChunk): void {
    // A chunk dropped from the middle of a stream would shift all its later words.
    if (!this.timeline.hasRoomFor(chunk)) this.#sendHeldChunk()
    this.timeline.capture(chunk)
    if (!this.readyLiveSocket || this.#drain) return
    if (!this.#sendHeldChunk()) this.#startPcmDrain()
  }

  /** Ends the open turn after the sound that was captured so far. */
  forceEndpoint(): void {
    const socket = this.readyLiveSocket
    this.#endsTurnAfterDrain = this.#drain !== null
    if (socket && !this.#drain) sendFrame(socket, { type: 'ForceEndpoint' })
  }

  /** Returns how many bytes went out. */
  flushHeldPcmNow(): number {
    const before = this.timeline.streamBytes
    this.#stopPcmDrain()
    while (this.#sendHeldChunk());
    return this.timeline.streamBytes - before
  }

  #sendHeldChunk(): boolean {
    const socket = this.readyLiveSocket
    const entry = socket && this.timeline.takeNext()
    if (!socket || !entry) return false
    try {
      socket.send(entry.chunk)
    } catch (error) {
      this.timeline.unshift(entry)
      console.warn('[Recording] PCM send failed; the chunk stays held:', error)
      return false
    }
    this.timeline.markSent(entry)
    this.chunksSent++
    return true
  }

  #startPcmDrain(): void {
    this.#drain ??= {
      timer: setInterval(() => this.#drainPcmTick(), PCM_DRAIN_TICK_MS),
      budgetBytes: 0,
      lastTickAt: performance.now(),
    }
  }

  #drainPcmTick(): void {
    const drain = this.#drain
    if (!drain || !this.readyLiveSocket) {
      this.#stopPcmDrain()
      return
    }
    const now = performance.now()
    // The ceiling keeps a timer that stalled from sending a burst.
    drain.budgetBytes += Math.min(now - drain.lastTickAt, SECOND) * PCM_BYTES_PER_MS * PCM_DRAIN_RATE
    drain.lastTickAt = now
    for (let next = this.timeline.peek(); next; next = this.timeline.peek()) {
      if (drain.budgetBytes <= 0 || !this.#sendHeldChunk()) return
      drain.budgetBytes -= next.chunk.byteLength
    }
    this.#stopPcmDrain()
    console.info('[Recording] Held audio sent; live audio goes straight to the stream again')
    if (this.#endsTurnAfterDrain) this.forceEndpoint()
  }

  #stopPcmDrain(): void {
    clearInterval(this.#drain?.timer)
    this.#drain = null
  }

  #reportHeldAudio(epoch: number): void {
    const { heldMs, droppedBytes } = this.timeline
    const droppedMs = Math.round(droppedBytes / PCM_BYTES_PER_MS)
    const held = `${(heldMs / SECOND).toFixed(1)} s of audio held during the reconnect at ${PCM_DRAIN_RATE}x real time`
    const dropped = droppedMs > 0 ? `; ${droppedMs} ms older audio was dropped at the cap` : ''
    console.info(`[Recording] Sending ${held}${dropped}`)
    recordingBreadcrumb('live_held_audio_drain', { sessionId: this.sessionId, heldMs, droppedMs, epoch })
  }
}
