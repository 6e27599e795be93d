/*
 * Holds at most one live session and carries it from loading an engine to unloading it. `start`
 * opens a path, word by word if that decoder loads and in chunks otherwise, and `pushPcm` feeds it
 * samples. The path answers through callbacks, which become events only while their session is the
 * current one. `stop` lets the path finish and emits the termination, while `cancel` and a newer
 * `start` end the session without one. A registered session leaves through `#cleanUp`, and the
 * next `start` waits for the unloading begun there.
 */
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { createTemporaryFolder, removeTemporaryFolder } from '@main/files/temporary'
import type { LocalTranscriptionActivity } from '@main/offline/activity/activity'
import { createLogger } from '@node/log'
import { engineLanguage } from '@node/speech/language'
import type { WhisperTranscriber } from '@node/speech/transcriber'
import { SAMPLING_RATE } from '@node/speech/window-wav'
import type { WordDecoder } from '@node/speech/words/word-decoder'
import { AppError, cancelledError, errorMessage } from '@shared/errors'
import { Emitter } from '@shared/events'
import type {
  LiveTranscriptionEvents,
  PreviewPaceReason,
  WhisperStreamingBeginEvent,
  WhisperStreamingTerminationEvent,
} from '@shared/recordings/live-events'
import { type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'
import { ENERGY_BUCKET_SAMPLES } from '../../audio/energy-timeline'
import type { LivePath, PathContext } from './live-path'
import { PreviewPace } from './preview-pace'
import { PrewarmedDecoder } from './prewarmed-decoder'
import { SegmentPath } from './segment-path'
import { WordPath } from './word-path'

const log = createLogger('WhisperStreamingService')

interface WhisperStreamingNeeds {
  activity: Pick<LocalTranscriptionActivity, 'beginLocalTranscription' | 'endLocalTranscription'>
  wordDecoderFactory(): WordDecoder
  /** For the segment path. */
  createTranscriber(): WhisperTranscriber
  /** How long a decode of such a window may take. */
  decodeLimitMs(windowSec: Seconds): Milliseconds
}

interface Session {
  sessionId: string
  path: LivePath
  pace: PreviewPace
  folder: string
  startedAt: number
  samples: number
  isStopping: boolean
  stopped?: Promise<WhisperStreamingTerminationEvent>
}

/**
 * Turns the sound of a live recording into turns with whisper, one session at a time. It makes only the live text: no
 * failure here blocks or ends the recording.
 */
export class WhisperStreamingService extends Emitter<LiveTranscriptionEvents> {
  readonly #prewarmed: PrewarmedDecoder
  #session: Session | null = null
  /**
   * Compared by identity and not by id, so a second start of the same session still counts as a
   * different one.
   */
  #starting: { sessionId: string } | null = null
  /** The last session's engine, on its way out. */
  #unloading: Promise<unknown> = Promise.resolve()

  constructor(private readonly needs: WhisperStreamingNeeds) {
    super()
    this.#prewarmed = new PrewarmedDecoder(needs.wordDecoderFactory)
  }

  /** `onRelease` is called once: when the decoder is taken or dropped, or at once when this call holds none. */
  async prewarm(modelPath: string, ttlMs: Milliseconds, onRelease: () => void = () => {}): Promise<boolean> {
    if (!this.#session && !this.#starting && existsSync(modelPath)) {
      return this.#prewarmed.load(modelPath, ttlMs, onRelease)
    }
    onRelease()
    return false
  }

  dropPrewarm(reason = 'cancelled'): void {
    this.#prewarmed.drop(reason)
  }

  /** Takes the place of a session that runs or starts. Rejects with `CANCELLED` when it is itself abandoned. */
  async start(request: { sessionId: string; sttModelPath: string; language?: string | null }) {
    const { sessionId, sttModelPath } = request
    // Checked first, so a missing file leaves a running session untouched.
    if (!existsSync(sttModelPath)) throw new AppError('NO_MODEL', 'The file of the speech model is missing.')
    if (this.#session) this.#cleanUp(this.#session)
    const starting = { sessionId }
    this.#starting = starting
    try {
      const session = await this.#open(sessionId, sttModelPath, request.language)
      // While the engine loaded, `stop`, `cancel`, `dispose` or another `start` may have cleared
      // or replaced the token. No session will own this engine then, so it is unloaded here.
      if (this.#starting !== starting) {
        this.#unload(session)
        throw cancelledError()
      }
      this.#session = session
    } finally {
      // A newer start may have set its own token by now, and that one must stay.
      if (this.#starting === starting) this.#starting = null
    }
    // Paired with the end in `#cleanUp`, so it comes only once the session is registered. An
    // abandoned start never gets here.
    this.needs.activity.beginLocalTranscription({ live: true })
    const begin: WhisperStreamingBeginEvent = { sessionId, id: randomUUID() }
    this.emit('begin', begin)
    return begin
  }

  isActive(): boolean {
    return this.#session !== null
  }

  isStarting(): boolean {
    return this.#starting !== null
  }

  pushPcm(sessionId: string, pcm: Uint8Array): void {
    const session = this.#running(sessionId)
    if (!session) return
    // A copy, because the bytes may begin at an odd address.
    const samples = new Int16Array(new Uint8Array(pcm).buffer, 0, pcm.length >> 1)
    session.samples += samples.length
    // The frames are views into the copy above, so a path can keep them without copying again. The
    // last one may be shorter.
    for (let from = 0; from < samples.length; from += ENERGY_BUCKET_SAMPLES) {
      session.path.push(samples.subarray(from, from + ENERGY_BUCKET_SAMPLES))
    }
  }

  /** Resolves after the last turns. A session that is still starting is abandoned, and the call rejects. */
  async stop(sessionId: string): Promise<WhisperStreamingTerminationEvent> {
    // A starting session has no turns to wait for: its token goes, and the call falls through to
    // `NOT_FOUND`.
    this.#abandonStart(sessionId)
    const session = this.#session
    if (session?.sessionId === sessionId && session.stopped) return session.stopped
    const running = this.#running(sessionId)
    if (!running) throw new AppError('NOT_FOUND', `no active session: ${sessionId}`)
    // Set before the path finishes, so that `#running` turns away sound that arrives late. The
    // promise is stored right after, and a second `stop` in the meantime gets the same one.
    running.isStopping = true
    running.stopped = this.#finish(running)
    return running.stopped
  }

  /** Ends the session without its last turns and without a termination. */
  async cancel(sessionId: string): Promise<void> {
    this.#abandonStart(sessionId)
    const session = this.#session
    if (session?.sessionId !== sessionId) return
    const wasStopping = session.isStopping
    session.isStopping = true
    // A stop in progress isn't cancelled again. `#cleanUp` unloads the path under it, and
    // `#finish` then sees that its session is no longer current and emits no termination.
    if (!wasStopping) await session.path.cancel()
    this.#cleanUp(session)
  }

  /** Returns the id of the session that it cancelled. */
  async releaseActive(): Promise<string | null> {
    const sessionId = (this.#session ?? this.#starting)?.sessionId ?? null
    if (sessionId) await this.cancel(sessionId)
    return sessionId
  }

  setPreviewStepsAsideOnItsOwn(isAllowed: boolean): void {
    if (this.#session) this.#session.pace.stepsAsideOnItsOwn = isAllowed
  }

  setPreviewSteppedAside(sessionId: string, steppedAside: boolean, reason: PreviewPaceReason): boolean {
    const session = this.#running(sessionId)
    if (!session) return false
    session.pace.setSteppedAside(steppedAside)
    this.emit('pace', { sessionId, steppedAside, reason })
    return true
  }

  /** At quit: ends everything without waiting for a decode. */
  async dispose(): Promise<void> {
    // A start that is still loading finds its token gone, unloads its engine and rejects.
    this.#starting = null
    this.dropPrewarm()
    if (this.#session) this.#cleanUp(this.#session)
    await this.#unloading
  }

  #running(sessionId: string): Session | null {
    return this.#session?.sessionId === sessionId && !this.#session.isStopping ? this.#session : null
  }

  #abandonStart(sessionId: string): void {
    if (this.#starting?.sessionId === sessionId) this.#starting = null
  }

  async #open(sessionId: string, modelPath: string, asked: string | null | undefined): Promise<Session> {
    // Waits until the last session's engine has been unloaded before a new one is loaded.
    await this.#unloading
    const folder = await createTemporaryFolder()
    const language = engineLanguage(asked)
    const pace = new PreviewPace()
    // The session object doesn't exist yet when the callbacks are made, so its pace, new for each
    // open, serves as its identity.
    const isCurrent = () => this.#session?.pace === pace
    const context: PathContext = {
      sessionId,
      folder,
      language: language === 'auto' ? undefined : language,
      onTurn: (turn) => isCurrent() && this.emit('turn', { sessionId, ...turn }),
      onPace: (change) => isCurrent() && this.emit('pace', { sessionId, ...change }),
      onDecodeError: (error) => {
        // Logged even for a session that has ended; only the event is held back.
        log.warn(`a decode of ${sessionId} failed: ${errorMessage(error)}`)
        if (isCurrent()) this.emit('error', { sessionId, code: 'CHUNK_FAILED', message: errorMessage(error) })
      },
    }
    try {
      const path = await this.#loadPath(context, modelPath, pace)
      return { sessionId, path, pace, folder, startedAt: performance.now(), samples: 0, isStopping: false }
    } catch (error) {
      // There is no session yet that could clean up after itself, so the folder goes here.
      await removeTemporaryFolder(folder)
      throw error
    }
  }

  async #loadPath(context: PathContext, modelPath: string, pace: PreviewPace): Promise<LivePath> {
    const { wordDecoderFactory, createTranscriber, decodeLimitMs } = this.needs
    try {
      // A prewarmed decoder for this model saves the load. A failure of either way lands in the
      // catch, and if the transcriber fails to load too, the start rejects.
      const decoder = (await this.#prewarmed.take(modelPath)) ?? (await loaded(wordDecoderFactory(), modelPath))
      return new WordPath(context, { decoder, pace, decodeLimitMs })
    } catch (error) {
      log.warn(`the word decoder did not load, so the session runs in chunks: ${errorMessage(error)}`)
      return new SegmentPath(context, await loaded(createTranscriber(), modelPath))
    }
  }

  async #finish(session: Session): Promise<WhisperStreamingTerminationEvent> {
    const { sessionId, path } = session
    await path.finish()
    const termination = {
      sessionId,
      audio_duration_seconds: session.samples / SAMPLING_RATE,
      session_duration_seconds: (performance.now() - session.startedAt) / SECOND,
      ...(path.language && { language: path.language }),
    }
    // The session may have been cancelled or replaced while the path finished.
    if (this.#session === session) this.emit('termination', termination)
    this.#cleanUp(session)
    return termination
  }

  #cleanUp(session: Session): void {
    // Makes a second call for the same session do nothing, so `endLocalTranscription` runs once
    // per begin.
    if (this.#session !== session) return
    this.#session = null
    this.#unload(session)
    this.needs.activity.endLocalTranscription({ live: true })
  }

  #unload({ path, folder }: Session): void {
    // Chained to the earlier unloading, so waiting for the newest promise covers the older ones.
    // `allSettled` lets a failed unload pass, and the folder goes only afterwards, since a decode
    // may still use its WAV file.
    const unloaded = Promise.allSettled([this.#unloading, path.unload()])
    this.#unloading = unloaded.then(() => removeTemporaryFolder(folder))
  }
}

async function loaded<Engine extends WordDecoder | WhisperTranscriber>(engine: Engine, modelPath: string) {
  await engine.load(modelPath)
  return engine
}
