import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import type { UnsentRangeMs } from '@renderer/lib/upload/unsent-ranges'
import { CloseCode, type ControlFrame, PCM_BYTES_PER_MS, type StreamFrame } from '@shared/cloud/relay'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { getCloseErrorMessage, RECOVERABLE_CLOSE_CODES } from './close-codes'
import { PcmSender } from './pcm-sender'
import { LivePcmTimeline, type PcmChunk } from './pcm-timeline'
import { closeSilently, type RelaySocket, readFrame, sendFrame } from './relay-socket'
import { retireParkedRelay } from './requests'
import { withRelayResumeParams } from './resume'
import { retireSocketAfterTerminate } from './retire-socket'
import { type StreamPosition, Upstream } from './upstream'

const CONNECT_LIMIT_MS = 10 * SECOND
const RECONNECT_DELAY_MS = SECOND
const SLOWEST_RECONNECT_MS = 16 * SECOND
/** A stream that is lost sooner than this counts as failed. */
const HEALTHY_STREAM_MS = 30 * SECOND
const STOP_GRACE_MS = 3 * SECOND
const RETIRE_REVISION_WAIT_MS = 2 * SECOND

interface RelayListener {
  /** Also from a stream that was terminated, while a newer one is live. */
  onFrame(frame: StreamFrame, stream: StreamPosition): void
  /**
   * Nothing more comes from this stream, so its open turn will never be finalised. What was said from `endMs` of the
   * stream on is left to the save.
   */
  onStreamEnded(stream: StreamPosition, endMs: Milliseconds | null): void
  /** 0 when no reconnect is running. */
  onReconnectAttempt(attempt: number): void
  /** All stretches so far that have no words and are in no stream. The recording goes on. */
  onUnsentRanges(ranges: UnsentRangeMs[]): void
  /** The connection has ended for good. */
  onFatalClose(message: string): void
}

/** The connection of one recording to the relay. It rejoins or replaces a lost stream for as long as it runs. */
export class RelayConnection {
  readonly #timeline = new LivePcmTimeline()
  readonly #sender: PcmSender
  #socket: RelaySocket | null = null
  #stream: Upstream | null = null
  #nextEpoch = 0
  #retireTokenForNextOpen: string | null = null
  /** The delay before a connection attempt, or the attempt's time limit. */
  #timer: ReturnType<typeof setTimeout> | undefined
  #attempt = 0
  #failedStreams = 0
  #isPaused = false
  #hasEnded = false
  #firstConnect: { resolve(): void; reject(error: Error): void } | null = null
  #terminations: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly sessionId: string,
    private readonly address: string,
    private readonly listener: RelayListener,
    private readonly openSocket: (url: string) => RelaySocket = (url) => new WebSocket(url),
  ) {
    this.#sender = new PcmSender(this.#timeline, sessionId)
  }

  /** Null while no stream takes sound. */
  get liveSocket(): RelaySocket | null {
    return this.#sender.readyLiveSocket
  }

  get chunksSent(): number {
    return this.#sender.chunksSent
  }

  /** The first connection is tried once. Rejects with a message that can be shown. */
  connect(): Promise<void> {
    return new Promise((resolve, reject) => {
      this.#firstConnect = { resolve, reject }
      this.#open()
    })
  }

  /** The chunk is kept, so it must not be written to afterwards. */
  sendPcm(chunk: PcmChunk): void {
    this.#sender.capture(chunk)
  }

  pause(): void {
    if (this.#isPaused) return
    this.#isPaused = true
    this.#sender.forceEndpoint()
  }

  /** Opens a new stream when the old one ended during the pause. */
  resume(): void {
    this.#isPaused = false
    if (!this.#socket && this.#attempt === 0) this.#scheduleReconnect(0)
  }

  /** Ends the stream of a paused recording. */
  sendTerminate(): void {
    if (this.liveSocket) this.#sendTerminateOnce(RETIRE_REVISION_WAIT_MS)
    else console.info('[Recording] sendTerminate: websocket not open, nothing to do')
  }

  /** Treats the socket as lost, so the stream is rejoined where the relay allows it. */
  dropSocket(reason: string): void {
    if (this.liveSocket) this.#handleClose(CloseCode.connectionLost, reason)
  }

  /** Ends the live stream in order and opens a new one. */
  replaceStream(): void {
    if (!this.liveSocket) return
    this.#sendTerminateOnce(RETIRE_REVISION_WAIT_MS)
    this.#scheduleReconnect(RECONNECT_DELAY_MS)
  }

  /** Sends the held sound and waits for the last turns. Resolves with the stretches that have no words. */
  async finish(): Promise<UnsentRangeMs[]> {
    if (this.liveSocket) this.#sendTerminateOnce(STOP_GRACE_MS)
    this.close('stop')
    await this.#terminations
    return this.#timeline.unsentAtStop()
  }

  /** Ends at once, and sends no more sound. */
  close(reason: 'stop' | 'discard'): void {
    this.#hasEnded = true
    const token = this.#stream?.resumeState && this.#stream.relayResumeToken
    if (token) void retireParkedRelay(this.sessionId, token, reason)
    this.#releaseSocket(CloseCode.normal)
    this.#abandonStream()
    this.#setAttempt(0)
    this.#firstConnect?.reject(new Error(getCloseErrorMessage(CloseCode.normal, '')))
    this.#firstConnect = null
  }

  #open(): void {
    if (this.#stream?.hasParkExpired) this.#fallbackFromResume('park_expired')
    const rejoin = this.#stream?.nextRejoin()
    const params = rejoin ?? { kind: 'fresh', retireToken: this.#retireTokenForNextOpen }
    const socket = this.openSocket(withRelayResumeParams(this.address, params))
    this.#socket = socket
    this.#timer = setTimeout(() => this.#handleClose(CloseCode.connectionLost, 'connect timeout'), CONNECT_LIMIT_MS)
    socket.onopen = rejoin ? null : () => this.#beginStream(socket)
    socket.onclose = ({ code, reason }) => this.#handleClose(code, reason)
    socket.onmessage = (message) => {
      const frame = readFrame(message)
      if (frame && this.#stream) this.#handleFrame(frame, this.#stream)
    }
  }

  #beginStream(socket: RelaySocket): void {
    this.#retireTokenForNextOpen = null
    this.#stream = new Upstream(this.#nextEpoch++, this.#timeline)
    this.#goLive(socket, this.#stream)
    this.#reportUnsent()
    this.#firstConnect?.resolve()
    this.#firstConnect = null
  }

  #goLive(socket: RelaySocket, stream: Upstream): void {
    clearTimeout(this.#timer)
    this.#sender.attach(socket, stream.epoch)
    if (this.#isPaused) this.#sender.forceEndpoint()
    this.#setAttempt(0)
  }

  #handleFrame(frame: ControlFrame | StreamFrame, stream: Upstream): void {
    stream.note(frame)
    if (!('event' in frame)) this.listener.onFrame(frame, stream)
    else if (stream.resumeState && frame.event === 'resumed') this.#endRejoin(stream, stream.resume(frame))
    else if (stream.resumeState && frame.event === 'resume_rejected') {
      console.warn('[Recording] Relay refused the rejoin:', frame.reason, frame.code)
      this.#endRejoin(stream, 'rejected')
    }
  }

  #endRejoin(stream: Upstream, problem: string | null): void {
    if (problem) {
      this.#fallbackFromResume(problem)
      this.#handleClose(CloseCode.connectionLost, `resume-fallback-${problem}`)
    } else if (this.#socket) this.#goLive(this.#socket, stream)
  }

  #handleClose(code: number, reason: string): void {
    const wasLive = this.#attempt === 0
    if (wasLive) console.warn(`[Recording] Relay socket closed with ${code} ${reason}`)
    if (wasLive && this.#stream) this.#stream.undeliveredBytes = this.#socket?.bufferedAmount ?? 0
    this.#releaseSocket()
    if (this.#firstConnect || !(this.#isPaused || RECOVERABLE_CLOSE_CODES.has(code))) {
      this.#fail(getCloseErrorMessage(code, reason))
    } else if (this.#isPaused) {
      // No sound flows in a pause, so the relay may well close for inactivity.
      this.#abandonStream()
      this.#setAttempt(0)
    } else if (this.#stream?.detach()) {
      this.#scheduleReconnect(wasLive ? 0 : RECONNECT_DELAY_MS)
    } else {
      this.#abandonStream()
      // A relay whose recognizer is broken accepts every stream, loads a model for it, and closes it.
      const delayMs = RECONNECT_DELAY_MS * 2 ** Math.max(0, this.#failedStreams - 1)
      this.#scheduleReconnect(Math.min(delayMs, SLOWEST_RECONNECT_MS))
    }
  }

  #fail(message: string): void {
    const firstConnect = this.#firstConnect
    firstConnect?.reject(new Error(message))
    this.close('stop')
    if (!firstConnect) this.listener.onFatalClose(message)
  }

  #scheduleReconnect(delayMs: Milliseconds): void {
    if (this.#hasEnded) return
    this.#timer = setTimeout(() => this.#open(), delayMs)
    this.#setAttempt(this.#attempt + 1)
  }

  #fallbackFromResume(reason: string): void {
    const rejoin = this.#stream?.resumeState
    const details = { attempts: rejoin?.attempts ?? 0, detachedMs: rejoin ? Date.now() - rejoin.detachedAt : null }
    console.warn(`[Recording] Could not rejoin the relay session (${reason}); opening a new stream`)
    recordingBreadcrumb('relay_resume_fallback', { sessionId: this.sessionId, reason, ...details }, 'warning')
    this.#abandonStream()
  }

  #abandonStream(): void {
    const stream = this.#stream
    if (!stream) return
    this.#stream = null
    this.#retireTokenForNextOpen = stream.relayResumeToken
    this.#failedStreams = performance.now() - stream.beganAtMs < HEALTHY_STREAM_MS ? this.#failedStreams + 1 : 0
    this.listener.onStreamEnded(stream, stream.noteLostTail())
  }

  #sendTerminateOnce(graceMs: Milliseconds): void {
    const [socket, stream] = [this.#socket, this.#stream]
    if (!socket || !stream) return
    stream.undeliveredBytes = this.#sender.flushHeldPcmNow()
    this.#sender.detach()
    this.#socket = null
    this.#stream = null
    console.info('[Recording] Sending terminate message...')
    sendFrame(socket, { type: 'ForceEndpoint' })
    sendFrame(socket, { type: 'Terminate' })

    const limitMs = graceMs + stream.undeliveredBytes / PCM_BYTES_PER_MS / 2
    const ended = retireSocketAfterTerminate(socket, limitMs, (frame) => this.#handleFrame(frame, stream)).then(
      (isComplete) => {
        this.listener.onStreamEnded(stream, isComplete ? null : stream.noteLostTail())
        if (!this.#hasEnded) this.#reportUnsent()
      },
    )
    this.#terminations = Promise.all([this.#terminations, ended])
  }

  #reportUnsent(): void {
    const ranges = this.#timeline.unsentSoFar()
    if (ranges.length > 0) this.listener.onUnsentRanges(ranges)
  }

  #releaseSocket(code?: number): void {
    clearTimeout(this.#timer)
    this.#sender.detach()
    if (this.#socket) closeSilently(this.#socket, code)
    this.#socket = null
  }

  #setAttempt(attempt: number): void {
    if (attempt === this.#attempt) return
    this.#attempt = attempt
    this.listener.onReconnectAttempt(attempt)
  }
}
