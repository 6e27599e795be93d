import { randomUUID } from 'node:crypto'
import type { UserLanguageModel } from '@cloud/areas/ai/language-model'
import type { Recognizer } from '@cloud/areas/speech/recognizer'
import { randomToken } from '@cloud/http/tokens'
import type { ConversationVoices } from '@node/speakers/live/conversation'
import { CloseCode, type ControlFrame, PCM_BYTES_PER_MS, type StreamFrame } from '@shared/cloud/relay'
import { errorMessage } from '@shared/errors'
import { isRecord, parseJson } from '@shared/json'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import type { WebSocket } from 'ws'
import { StreamSpeakers } from './stream-speakers'
import { StreamTranscriber } from './stream-transcriber'
import { TurnTranslator } from './turn-translator'

const MAX_REPLAY_FRAMES = 500
const STALE_AFTER_MS = 20 * SECOND

interface RelayStreamOptions {
  sessionId: string
  parkMs: Milliseconds
  now(): number
  openRecognizer(): Promise<Recognizer>
  /** Null: the speakers stay unknown. */
  voices: ConversationVoices | null
  translator: Pick<UserLanguageModel, 'write'>
  getTranslationTarget(): string | null
  /** `closed` resolves when its recognizer has ended. */
  onEnded(closed: Promise<void>): void
}

export function sendFrame(socket: WebSocket | null, frame: ControlFrame | StreamFrame): void {
  socket?.send(JSON.stringify(frame))
}

/** One run of the recognizer over a recording's sound. When its socket is lost it is parked, and another can rejoin. */
export class RelayStream {
  readonly resumeToken = randomToken()
  isTerminating = false
  readonly #transcriber: StreamTranscriber
  readonly #speakers: StreamSpeakers
  readonly #translator: TurnTranslator
  readonly #startedAt: number
  #socket: WebSocket | null = null
  #parkTimer: NodeJS.Timeout | undefined
  readonly #recentFrames: StreamFrame[] = []
  #lastSeq = 0
  #transcribedBytes = 0
  /** Null during a pause, when no sound is expected. */
  #lastHeardAt: number | null = null
  #hasEnded = false

  constructor(
    socket: WebSocket,
    readonly options: RelayStreamOptions,
  ) {
    this.#startedAt = options.now()
    this.#translator = new TurnTranslator(options.translator, options.getTranslationTarget, (frame) =>
      this.#publish(frame),
    )
    this.#speakers = new StreamSpeakers(options.voices, (revision) => this.#publish(revision))
    this.#transcriber = new StreamTranscriber(options.openRecognizer, {
      onTurn: (heard, language) =>
        this.#speakers.add(heard, (turn) => {
          this.#publish(turn)
          if (turn.end_of_turn) this.#translator.add(turn, language)
        }),
      onProgress: (bytes) => this.#speakers.inOrder(() => this.#reportProgress(bytes)),
      onFailure: (error) => {
        console.error('[Relay] A stream failed:', errorMessage(error))
        this.end(CloseCode.serverError, 'Transcription failed')
      },
    })
    this.#attach(socket)
    sendFrame(socket, { event: 'resumable', resumeToken: this.resumeToken, parkMs: options.parkMs })
    this.#publish({ type: 'Begin', id: randomUUID() })
    this.#reportProgress(0)
  }

  /** Whether it has a socket on which sound arrives, or is paused. */
  get isHealthy(): boolean {
    return (
      this.#socket !== null && (this.#lastHeardAt === null || this.options.now() - this.#lastHeardAt < STALE_AFTER_MS)
    )
  }

  /** Continues on this socket after the frames that the page has. False when it can't have that many. */
  rejoin(socket: WebSocket, framesReceived: number): boolean {
    const missing = this.#lastSeq - framesReceived
    if (!Number.isInteger(framesReceived) || framesReceived < 0 || missing < 0 || this.isTerminating) return false
    const replay = missing > 0 ? this.#recentFrames.slice(-missing) : []
    this.#attach(socket)
    sendFrame(socket, {
      event: 'resumed',
      replayFromSeq: framesReceived + 1,
      lastSeq: this.#lastSeq,
      replayCount: replay.length,
      framesUnrecoverable: missing - replay.length,
      forwardedBytes: this.#transcriber.receivedBytes,
      parkMs: this.options.parkMs,
    })
    for (const frame of replay) sendFrame(socket, frame)
    this.#reportProgress(this.#transcribedBytes)
    return true
  }

  end(code: number = CloseCode.normal, reason = ''): void {
    if (this.#hasEnded) return
    this.#hasEnded = true
    clearTimeout(this.#parkTimer)
    this.#speakers.close()
    this.#socket?.close(code, reason)
    this.#socket = null
    this.#translator.close()
    this.options.onEnded(this.#transcriber.close())
  }

  /** The page may have given up a socket that still looks open from here. */
  #attach(socket: WebSocket): void {
    clearTimeout(this.#parkTimer)
    this.#socket?.terminate()
    this.#socket = socket
    this.#lastHeardAt = this.options.now()
    socket.on('message', (data: Buffer, isBinary) => {
      if (socket !== this.#socket || this.isTerminating) return
      if (isBinary) this.#receiveSound(data)
      else this.#receiveCommand(parseJson(data.toString()))
    })
    socket.on('close', (code) => {
      if (socket !== this.#socket) return
      this.#socket = null
      if (code === CloseCode.normal || this.isTerminating) this.end()
      else this.#parkTimer = setTimeout(() => this.end(), this.options.parkMs)
    })
  }

  #receiveSound(pcm: Buffer): void {
    this.#lastHeardAt = this.options.now()
    this.#speakers.hear(pcm)
    this.#transcriber.push(pcm)
  }

  /** Keyterms are ignored: neither recognizer takes them. */
  #receiveCommand(frame: unknown): void {
    const type = isRecord(frame) && frame.type
    if (type === 'Terminate') void this.#terminate()
    if (type === 'ForceEndpoint') {
      this.#lastHeardAt = null
      void this.#transcriber.endTurn()
    }
  }

  async #terminate(): Promise<void> {
    this.isTerminating = true
    await this.#transcriber.endTurn()
    await this.#speakers.finish()
    this.#publish({
      type: 'Termination',
      audio_duration_seconds: this.#transcriber.receivedBytes / PCM_BYTES_PER_MS / SECOND,
      session_duration_seconds: (this.options.now() - this.#startedAt) / SECOND,
    })
    this.end()
  }

  #publish(frame: StreamFrame): void {
    this.#lastSeq++
    if (this.#recentFrames.push(frame) > MAX_REPLAY_FRAMES) this.#recentFrames.shift()
    sendFrame(this.#socket, frame)
  }

  #reportProgress(transcribedBytes: number): void {
    this.#transcribedBytes = transcribedBytes
    sendFrame(this.#socket, { event: 'progress', transcribedBytes })
  }
}
