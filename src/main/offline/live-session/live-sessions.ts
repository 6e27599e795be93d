import type { LiveStartReply, LiveStartRequest, PrewarmReply } from '@bridge/namespaces/offline/streaming'
import { runInBackground } from '@main/background'
import type { LiveSpeakerService } from '@main/offline/speakers/live/service'
import { getRecordingOwner } from '@main/recording/state'
import { watchDocument } from '@main/window/document-loss'
import { createLogger } from '@node/log'
import { engineLanguage } from '@node/speech/language'
import { AppError, cancelledError } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import { streamingAsrLanguage } from '@shared/models/speech-models'
import type { WhisperStreamingTerminationEvent } from '@shared/recordings/live-events'
import { refusal } from '@shared/results'
import { SECOND } from '@shared/time/durations'
import type { ShellPage } from '@shell/api'
import type { LiveEngines } from './engines'
import type { SessionFacts } from './save/store-live-recording'

const log = createLogger('offline:streaming')

/** A page that has sent nothing for this long, and records nothing, has left its session behind. */
const LEFT_BEHIND_AFTER_MS = 5 * SECOND

interface HeldSession {
  sessionId: string
  page: ShellPage
  /** Null until the engine has started. */
  lastFrameAt: number | null
  abandoned: AbortController
  stopWatchingPage: Unsubscribe
}

const MAX_SESSIONS = 8

/** The one live session on this computer, and the page that it belongs to. It ends when that page is lost. */
export class LiveSessions {
  readonly memory = new SessionMemory()
  #held: HeldSession | null = null

  constructor(
    private readonly engines: LiveEngines,
    private readonly speakers?: LiveSpeakerService,
  ) {}

  pageOf(sessionId: string): ShellPage | null {
    return this.#heldAs(sessionId)?.page ?? null
  }

  async prewarm(sttModelId: string | null | undefined): Promise<PrewarmReply> {
    if (!sttModelId) return { ok: false, reason: 'no-model' }
    return this.#held ? { ok: false, reason: 'busy' } : this.engines.prewarm(sttModelId)
  }

  /** Takes the place of an earlier session, unless another window still records that one. */
  async start(page: ShellPage, request: LiveStartRequest): Promise<LiveStartReply> {
    const { sessionId, sttModelId } = request
    const earlier = this.#held
    if (earlier && earlier.page !== page && isInUse(earlier)) return refusal('START_FAILED', 'busy')
    const reclaiming = earlier && this.cancel(earlier.sessionId)
    const held = this.#hold(page, sessionId)
    try {
      await reclaiming
      const reply = await this.engines.start(request, held.abandoned.signal)
      held.abandoned.signal.throwIfAborted()
      if (!reply.ok) return reply
      held.lastFrameAt = performance.now()
      this.memory.remember(sessionId, { sttModelId })
      runInBackground('[offline:streaming:start] speaker labels', () =>
        this.speakers?.start(sessionId, languageOf(request)),
      )
      return reply
    } finally {
      if (held.lastFrameAt === null) this.#letGo(held)
    }
  }

  pushPcm(sessionId: string, pcm: Uint8Array): void {
    const held = this.#heldAs(sessionId)
    if (held?.lastFrameAt) held.lastFrameAt = performance.now()
    this.engines.ownerOf(sessionId).pushPcm(sessionId, pcm)
    // Sound of another session would take the place of the conversation that is heard.
    if (!held) return
    runInBackground('[offline:streaming:pcm] speaker labels push', () => this.speakers?.pushPcm(sessionId, pcm))
  }

  /** Rejects for a session that does not run. One that is still starting is abandoned. */
  async stop(sessionId: string): Promise<WhisperStreamingTerminationEvent> {
    const held = this.#heldAs(sessionId)
    if (!held) throw new AppError('NOT_FOUND', `no active session: ${sessionId}`)
    try {
      const termination = await this.engines.ownerOf(sessionId).stop(sessionId)
      const speakers = await this.#stopSpeakers(sessionId)
      this.memory.remember(sessionId, { detectedLanguage: termination.language, ...speakers })
      this.#letGo(held)
      return termination
    } catch (error) {
      await this.cancel(sessionId)
      throw error
    }
  }

  async cancel(sessionId: string): Promise<void> {
    const held = this.#heldAs(sessionId)
    held?.abandoned.abort(cancelledError())
    if (held) this.#letGo(held)
    this.memory.forget(sessionId)
    runInBackground('[offline:streaming:cancel] speaker labels', () => this.speakers?.cancel(sessionId))
    await this.engines.cancel(sessionId)
  }

  /** Every window loads the same code, so a page releases only its own window's session. */
  async release(page: ShellPage): Promise<string | null> {
    const sessionId = this.#held?.page === page ? this.#held.sessionId : null
    if (sessionId) await this.cancel(sessionId)
    return sessionId
  }

  #heldAs(sessionId: string): HeldSession | null {
    return this.#held?.sessionId === sessionId ? this.#held : null
  }

  #hold(page: ShellPage, sessionId: string): HeldSession {
    const onLoss = () =>
      runInBackground('[offline:streaming] ending the session of a lost page', () => this.cancel(sessionId))
    const stopWatchingPage = watchDocument(page, onLoss)
    this.#held = { sessionId, page, lastFrameAt: null, abandoned: new AbortController(), stopWatchingPage }
    return this.#held
  }

  #letGo(held: HeldSession): void {
    held.stopWatchingPage()
    if (this.#held === held) this.#held = null
  }

  async #stopSpeakers(sessionId: string): Promise<SessionFacts | undefined> {
    try {
      const stopped = this.speakers?.isActive(sessionId) ? await this.speakers.stop(sessionId) : undefined
      this.speakers?.dropHeard(sessionId)
      return stopped && { liveSpeakerNames: stopped.names, namesByVoice: stopped.withOwn }
    } catch (error) {
      log.warn('speaker labels did not stop in order:', error)
      return undefined
    }
  }
}

/** Null while it is still to be detected. */
function languageOf({ sttModelId, language }: LiveStartRequest): string | null {
  const asked = streamingAsrLanguage(sttModelId) ?? engineLanguage(language)
  return asked === 'auto' ? null : asked
}

/** A paused recording sends no sound. */
function isInUse({ page, lastFrameAt }: HeldSession): boolean {
  return lastFrameAt === null || performance.now() - lastFrameAt < LEFT_BEHIND_AFTER_MS || getRecordingOwner() === page
}

/** What the save needs to know of the latest sessions. A preview is never saved, so the oldest ones are forgotten. */
class SessionMemory {
  readonly #sessionMeta = new Map<string, SessionFacts>()

  remember(sessionId: string, facts: SessionFacts): void {
    this.#sessionMeta.set(sessionId, { ...this.#sessionMeta.get(sessionId), ...facts })
    for (const oldest of [...this.#sessionMeta.keys()].slice(0, -MAX_SESSIONS)) this.forget(oldest)
  }

  recall(sessionId: string): SessionFacts | undefined {
    return this.#sessionMeta.get(sessionId)
  }

  forget(sessionId: string): void {
    this.#sessionMeta.delete(sessionId)
  }
}
