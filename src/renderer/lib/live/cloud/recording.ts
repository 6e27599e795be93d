/*
 * Ties one recording's parts together: the graph's sound goes to the relay stream, to the speaker
 * service and into the capture, and what comes back is merged into the shared publisher. The
 * constructor only wires and announces; `start` creates the capture once the relay has answered.
 * `finish`, `discard`, `close` and a fatal failure all lead through `#endCapture`, which runs once
 * and is shared by its callers. From then on `pause`, `resume` and `sendTerminate` do nothing,
 * whatever status is published. Registering the session happens here, but unregistering it is left
 * to the owner of the recording.
 */
import type { CaptureGraph } from '@renderer/lib/audio/capture-graph'
import { logFailure } from '@renderer/lib/desktop'
import { saveLocalBackup } from '@renderer/lib/recovery/backups/save'
import { registerCurrentSession } from '@renderer/lib/recovery/current-sessions'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { storeLiveUnsentRanges } from '@renderer/lib/upload/unsent-ranges'
import type { StreamingSessionReply } from '@shared/cloud/live'
import { deferred } from '@shared/deferred'
import type { Unsubscribe } from '@shared/events'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import type { CaptureState } from '../capture-state'
import { NO_LEVELS } from '../levels'
import { announceCapture, type CaptureAnnouncement, finishBeforeQuit } from '../main-state'
import { RecordingClock } from '../recording-clock'
import { CloudCapture } from './capture/cloud-capture'
import type { WatchedCapture } from './capture/watched-capture'
import { startHeartbeat, startPcmBeacon, startStateHeartbeat } from './heartbeats'
import { CloudLiveSpeakers } from './live-speakers'
import { LiveStream, type LiveStreamOptions } from './live-stream'
import { type FinishedRecording, nameRecording } from './save'
import { type PauseTrigger, startSmartPause } from './smart-pause'
import type { CloudTranslationState } from './translation/state'

/** At quit the main process waits five seconds, and the backup has to fit in too. */
const LAST_WORDS_AT_QUIT_MS = 2 * SECOND

interface CloudRecordingParts {
  session: StreamingSessionReply
  graph: CaptureGraph
  publisher: WatchedCapture['publisher']
  streamOptions: LiveStreamOptions
  onTranslationChange(state: CloudTranslationState): void
  /** A pause has lasted so long that the recording is to be saved. */
  onAutoFinalize(): void
  /** The person quits: claim the recording. */
  onQuit(): void
}

/** One cloud recording, from its streaming session until its sound is backed up on this computer. */
export class CloudRecording {
  readonly sessionId: string
  readonly stream: LiveStream
  /** Null until the relay has answered. */
  capture: CloudCapture | null = null
  readonly #name = nameRecording(new Date())
  /**
   * One object for the heartbeat, the beacon and the capture, so that they share the clock from
   * which `#finish` takes the duration.
   */
  readonly #watched: WatchedCapture
  readonly #speakers: CloudLiveSpeakers
  readonly #announcement: CaptureAnnouncement
  /** A forced sign-out must not leave the backup to whoever signs in next. */
  readonly #ownerId = getCurrentUserId()
  /**
   * Run after the last frame, in `#endCapture`. Whatever has to outlive the capture doesn't belong
   * here.
   */
  readonly #stops: Unsubscribe[]
  /**
   * Kept apart from `#stops` and released in `close`, so that a quit during the backup, or after a
   * failure whose sound nobody has claimed, still waits for `finish`.
   */
  readonly #stopQuitTask: Unsubscribe
  /**
   * Resolved only at quit. In an ordinary stop it stays pending, and the last words are waited for
   * as long as the stream takes.
   */
  readonly #lastWordsLimit = deferred()
  #pause: ReturnType<typeof startSmartPause> | null = null
  /**
   * The blob's promise is wrapped in an object because an async function would otherwise wait for
   * it too, and callers could no longer tell the last frame from the finished blob.
   */
  #endedCapture: Promise<{ blob: Promise<Blob | null> }> | null = null
  #finished: Promise<FinishedRecording> | null = null

  constructor(private readonly parts: CloudRecordingParts) {
    const { session, graph, publisher, streamOptions, onTranslationChange } = parts
    const { sessionId } = session
    this.sessionId = sessionId
    this.#watched = { sessionId, graph, publisher, clock: new RecordingClock() }
    // The callback uses `this.stream`, which is assigned just below, so it must not be called
    // while the speakers are being constructed.
    this.#speakers = new CloudLiveSpeakers(sessionId, (voices, othersLabels) => {
      publisher.update(voices)
      this.stream.setOthersLabels(othersLabels)
    })
    this.stream = new LiveStream(session, streamOptions, {
      onChange: (changes) => this.#onStreamChange(changes),
      onFinalTurn: (segment) => this.#speakers.sendTurn(segment),
      findSource: (startMs, endMs) => this.capture?.ownerSpeech.sourceOf(startMs, endMs) ?? null,
      onUnsentRanges: (ranges) => void storeLiveUnsentRanges(sessionId, ranges),
      onFatalClose: (message) => this.#fail(message),
      onTranslationChange,
    })
    registerCurrentSession(sessionId)
    this.#announcement = announceCapture(sessionId)
    this.#stopQuitTask = finishBeforeQuit(() => this.#finishForQuit())
    this.#stops = [startStateHeartbeat(this.#watched)]
  }

  get graph(): CaptureGraph {
    return this.parts.graph
  }

  /** Nothing is recorded before the relay has answered. */
  async start(): Promise<void> {
    const { session, graph, publisher } = this.parts
    // If this rejects, `capture` stays null and the caller has to call `close`, which still closes
    // the graph.
    await this.stream.connect()
    void this.#speakers.start(session.settings.language)
    this.#stops.push(
      startHeartbeat(this.sessionId, () => this.stream.forceReconnectForStaleStream()),
      startPcmBeacon(this.#watched),
      graph.on('frame', ({ samples }) => this.#speakers.sendPcm(samples)),
    )
    this.capture = new CloudCapture({
      ...this.#watched,
      name: this.#name,
      stream: this.stream,
      isAlone: this.#announcement.isAlone,
      onIdle: () => this.pause('idle'),
      onStalled: (message) => this.#fail(message),
    })
    this.#announcement.begin()
    publisher.update({ status: 'recording', startPhase: undefined })
  }

  pause(trigger: PauseTrigger): void {
    if (!this.#isInStatus('recording')) return
    // The graph is paused before the stream, and both only after the status check, so a second
    // pause can't start another smart pause.
    this.#setPaused(true)
    this.stream.pause()
    this.#pause = startSmartPause(trigger, {
      sessionId: this.sessionId,
      countTurns: () => this.stream.segments.length,
      onEndKnown: (pauseEndsAt) => this.parts.publisher.update({ pauseEndsAt }),
      onTerminate: () => this.sendTerminate('timeout'),
      onAutoFinalize: this.parts.onAutoFinalize,
    })
    this.parts.publisher.update({
      status: 'paused',
      idleAutoPaused: trigger === 'idle',
      idleWarning: false,
      ...NO_LEVELS,
    })
  }

  async keepPaused(): Promise<void> {
    await this.#pause?.keep()
  }

  resume(): void {
    if (!this.#isInStatus('paused')) return
    this.#pause?.end('resume')
    this.#pause = null
    this.#setPaused(false)
    this.stream.resume()
    const notIdle = { idleAutoPaused: false, idleCause: undefined, pauseEndsAt: undefined, silenceDurationSec: 0 }
    this.parts.publisher.update({ status: 'recording', ...notIdle })
  }

  sendTerminate(reason: string): void {
    if (!this.#isInStatus('paused')) return
    console.info(`[Recording] Ending the stream of the paused recording (${reason})`)
    this.stream.sendTerminate()
  }

  /** Ends capture and stream, and backs the sound up. Later calls get the same result. */
  finish(): Promise<FinishedRecording> {
    // `close` runs even when finishing fails, so the quit task and the announcement are never left
    // behind.
    this.#finished ??= this.#finish().finally(() => this.close())
    return this.#finished
  }

  /** Sends nothing more to the cloud, and writes no backup. The WAV stays for the caller to delete. */
  async discard(): Promise<void> {
    // Closed before the capture ends, because ending it may still deliver frames, which must not
    // be sent.
    this.stream.close()
    this.capture?.audio.uploader.abort('the recording was discarded')
    await (await this.#endCapture()).blob
    this.close()
  }

  /** Lets go of everything outside the page's memory. */
  close(): void {
    void this.#endCapture()
    this.stream.close()
    this.#speakers.stop()
    this.#stopQuitTask()
    this.#announcement.end()
  }

  async #finish(): Promise<FinishedRecording> {
    const { sessionId, stream } = this
    // Taken first, so that waiting for the relay and the files doesn't move the end of the
    // recording.
    const endedAt = Date.now()
    const ended = await this.#endCapture()
    // The stream is finished only after the last frame, or the end of the sound would miss its
    // transcript. The blob is made meanwhile, and only the wait for words can be cut short.
    const lastWords = stream.finish().then((unsent) => storeLiveUnsentRanges(sessionId, unsent))
    const [blob] = await Promise.all([ended.blob, Promise.race([lastWords, this.#lastWordsLimit.promise])])

    // Read after the wait, so that turns which arrived during it are in the backup and in the
    // result.
    const { segments } = stream
    // Without this backup there is still the WAV, and the upload.
    const backup =
      blob &&
      (await saveLocalBackup(blob, sessionId, segments, this.#ownerId).catch(
        logFailure('[Recording] could not write the local backup:'),
      ))
    // The clock counts recorded time only: 60 s, a pause of 40 s and another 30 s give 90,000 ms,
    // so 90.
    const duration = this.#watched.clock.recordedMs / SECOND
    return { sessionId, name: this.#name, blob, segments, duration, endedAt, backupId: backup?.id ?? null }
  }

  /** Resolves after the last frame. The blob follows, once the devices are released. */
  #endCapture(): Promise<{ blob: Promise<Blob | null> }> {
    const end = async () => {
      this.#pause?.end('stop')
      await this.capture?.endFrames()
      // The speakers' frame listener is among these, so stopping them before `endFrames` would
      // lose the last sound for them.
      for (const stop of this.#stops) stop()
      const blob = Promise.all([this.capture?.audio.finalize(), this.graph.close()]).then(([audio]) => audio ?? null)
      return { blob }
    }
    this.#endedCapture ??= end()
    return this.#endedCapture
  }

  async #finishForQuit(): Promise<void> {
    // Without a capture nothing has been recorded, so the quit needn't wait.
    if (!this.capture) return
    const finished = this.finish()
    // The owner's claim calls `finish` again and gets the promise already running, so sound and
    // backup are made once.
    this.parts.onQuit()
    setTimeout(this.#lastWordsLimit.resolve, LAST_WORDS_AT_QUIT_MS)
    await finished
  }

  /** The devices are released, and the sound waits in memory for whoever saves it. */
  #fail(message: string): void {
    // Once the capture is ending, a late failure of the stream must not replace the state of a
    // stop in progress.
    if (this.#endedCapture) return
    void this.#endCapture().then(() => this.stream.finish())
    this.parts.publisher.update({ status: 'error', error: message, ...NO_LEVELS })
  }

  #setPaused(isPaused: boolean): void {
    this.graph.setPaused(isPaused)
    this.#announcement.setPaused(isPaused)
  }

  #isInStatus(status: CaptureState['status']): boolean {
    // The published status can lag behind, for example while a stop is still collecting the last
    // frames, so the ended capture is checked as well.
    return !this.#endedCapture && this.parts.publisher.state.status === status
  }

  #onStreamChange(changes: Partial<CaptureState<Milliseconds>>): void {
    // Words prove that somebody is speaking, so they reset the idle watch. Changes with empty text
    // don't count.
    if (changes.partialTranscript || changes.transcript) this.capture?.idle.onTranscript()
    this.parts.publisher.update(changes)
  }
}
