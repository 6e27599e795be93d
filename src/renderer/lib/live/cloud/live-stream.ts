import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import type { UnsentRangeMs } from '@renderer/lib/upload/unsent-ranges'
import type { StreamingSessionReply } from '@shared/cloud/live'
import type { StreamFrame } from '@shared/cloud/relay'
import type { CloudLiveSegment } from '@shared/recordings/live-segment'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import type { CaptureState } from '../capture-state'
import type { PcmChunk } from './relay/pcm-timeline'
import { RelayConnection } from './relay/relay-connection'
import type { RelaySocket } from './relay/relay-socket'
import type { StreamPosition } from './relay/upstream'
import { CaptionTranslation } from './translation/caption-translation'
import type { CloudTranslationState } from './translation/state'
import { isTranslationFrame } from './translation/tracker'
import { sendInBandKeyterms } from './turns/keyterms'
import { computeMaxSpeakers } from './turns/max-speakers'
import { turnKey } from './turns/speaker-keys'
import { type TurnListener, TurnStore } from './turns/turn-store'

/** In ms of sound. */
const SPEAKER_LABELS_REVISION_INTERVAL_MS = '300000'
const STALE_RECONNECT_INTERVAL_MS = 30 * SECOND

export interface LiveStreamOptions {
  speakerLabels?: boolean
  attendeeCount?: number | null
  expectedSpeakers?: number | null
  openSocket?: (url: string) => RelaySocket
}

interface LiveStreamListener extends TurnListener {
  /** The transcript and the reconnect state. */
  onChange(changes: Partial<CaptureState<Milliseconds>>): void
  onTranslationChange?(state: CloudTranslationState): void
  /** All stretches so far whose words will not come, whenever there are more. `finish` gives the last ones. */
  onUnsentRanges?(ranges: UnsentRangeMs[]): void
  /** The relay ended the stream for good; the message can be shown. `finish` still gives the unsent ranges. */
  onFatalClose(message: string): void
}

/** The cloud side of one recording: sound goes in, and the live transcript and its translation come out. */
export class LiveStream {
  readonly translation: CaptionTranslation
  readonly #connection: RelayConnection
  readonly #turns: TurnStore
  #isPaused = false
  #isClosed = false
  #translationReconnectOnResume = false
  #lastStaleReconnectAt = Number.NEGATIVE_INFINITY

  constructor(
    private readonly session: StreamingSessionReply,
    options: LiveStreamOptions,
    listener: LiveStreamListener,
  ) {
    this.#turns = new TurnStore(listener)
    this.translation = new CaptionTranslation(
      session,
      (state) => listener.onTranslationChange?.(state),
      () => this.#replaceSocketForTranslation(),
    )
    this.#connection = new RelayConnection(
      session.sessionId,
      streamAddress(session.relayUrl, options),
      {
        onFrame: (frame, stream) => this.#handleMessage(frame, stream),
        onStreamEnded: (stream, endMs) => this.#isClosed || this.#turns.commitOpenTurn(stream, endMs),
        onReconnectAttempt: (attempt) => listener.onChange({ isReconnecting: attempt > 0, reconnectAttempt: attempt }),
        onUnsentRanges: (ranges) => listener.onUnsentRanges?.(ranges),
        onFatalClose: (message) => listener.onFatalClose(message),
      },
      options.openSocket,
    )
  }

  get segments(): CloudLiveSegment[] {
    return this.#turns.segments
  }

  setOthersLabels(labels: readonly string[]): void {
    this.#turns.setOthersLabels(labels)
  }

  /** Whether a stream takes sound now. */
  get isLive(): boolean {
    return this.#connection.liveSocket !== null
  }

  get chunksSent(): number {
    return this.#connection.chunksSent
  }

  /** Rejects with a message that can be shown. */
  connect(): Promise<void> {
    return this.#connection.connect()
  }

  /** Takes every frame of the recording, whatever the state of the connection. The chunk is kept, not copied. */
  sendPcm(chunk: PcmChunk): void {
    this.#connection.sendPcm(chunk)
  }

  pause(): void {
    this.#isPaused = true
    this.#connection.pause()
  }

  resume(): void {
    this.#isPaused = false
    this.#connection.resume()
    if (this.#translationReconnectOnResume) this.#replaceSocketForTranslation()
  }

  /** Ends the stream of a paused recording. `resume` opens a new one. */
  sendTerminate(): void {
    this.#connection.sendTerminate()
  }

  /** For a heartbeat whose reply says that no sound arrives. */
  forceReconnectForStaleStream(): void {
    const now = performance.now()
    if (this.#isPaused || !this.isLive || now - this.#lastStaleReconnectAt < STALE_RECONNECT_INTERVAL_MS) return
    this.#lastStaleReconnectAt = now
    this.#connection.dropSocket('streamStale')
  }

  /** For Stop, after the last frame. When it resolves, `segments` is final. Never rejects, and may be called again. */
  finish(): Promise<UnsentRangeMs[]> {
    this.translation.end()
    return this.#connection.finish()
  }

  /** For a discard and for cleanup: ends at once, and no later frame changes the transcript. */
  close(): void {
    this.#isClosed = true
    this.translation.end()
    this.#connection.close('discard')
  }

  #handleMessage(frame: StreamFrame, stream: StreamPosition): void {
    if (this.#isClosed) {
      if (frame.type !== 'SpeakerRevision') return
      console.warn('[Recording] Dropped a SpeakerRevision from ended session', this.session.sessionId)
    } else if (frame.type === 'Begin') {
      console.info('[Recording] Session began:', frame.id)
      sendInBandKeyterms(this.#connection.liveSocket, this.session.settings)
    } else if (frame.type === 'Turn') {
      this.#turns.handleTurnMessage(frame, stream)
    } else if (frame.type === 'SpeakerRevision') {
      this.#turns.applySpeakerRevision(frame, stream.epoch)
    } else if (frame.type === 'Termination') {
      console.info('[Recording] Session terminated:', frame.audio_duration_seconds, frame.session_duration_seconds)
    } else if (isTranslationFrame(frame)) {
      const { turn_order: order } = frame
      const key = order === undefined ? this.#turns.currentTurnOrder : turnKey(stream.epoch, order)
      this.translation.handleTranslationFrame(frame, key)
    }
  }

  #replaceSocketForTranslation(): void {
    this.#translationReconnectOnResume = this.#isPaused
    const socket = this.#connection.liveSocket
    if (this.#isPaused || !socket) return
    recordingBreadcrumb('translation-toggle-reconnect', {
      sessionId: this.session.sessionId,
      readyState: socket.readyState,
    })
    this.#connection.replaceStream()
  }
}

function streamAddress(relayUrl: string, { speakerLabels = true, attendeeCount, expectedSpeakers }: LiveStreamOptions) {
  const url = new URL(relayUrl)
  url.searchParams.set('speaker_labels', String(speakerLabels))
  url.searchParams.set('max_speakers', String(computeMaxSpeakers(attendeeCount, expectedSpeakers)))
  url.searchParams.set('speaker_labels_revision_interval_ms', SPEAKER_LABELS_REVISION_INTERVAL_MS)
  return url.href
}
