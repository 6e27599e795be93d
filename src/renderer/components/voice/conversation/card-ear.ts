/** How a card hears words: in the conversation that runs on this computer, or in a short session of its own. */

import { findChosenMicrophone } from '@renderer/lib/audio/devices/choice'
import { openMicrophone } from '@renderer/lib/audio/microphone/open'
import { stopTracks } from '@renderer/lib/audio/release'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { OfflineRecordingManager, offlineRecordingManager } from '@renderer/lib/live/device/manager'
import { decideLiveEngineNow, type LiveEngineSettings, type NotReady } from '@renderer/lib/local-mode/live-engine'
import { useScreenLivePreview } from '@renderer/lib/screen/preview/live-preview'
import { errorMessage } from '@shared/errors'
import { explicitLanguageCode, isStreamingAsrModelId } from '@shared/models/speech-models'
import { toLocalEngineLanguage } from '@shared/text/live-languages'
import { delay } from '@shared/time/delay'
import { MINUTE, SECOND } from '@shared/time/durations'

/** A card that nobody answers does not hold the microphone for ever. */
const OWN_SESSION_LIMIT_MS = 3 * MINUTE
/** The main process hears of a new session with its first sound. */
const FIRST_SOUND_LIMIT_MS = 5 * SECOND
const RETRY_INTERVAL_MS = 100

export type Recognizer = 'whisper' | 'kroko'

interface CardListen {
  ok: true
  id: string
  sessionId: string
  /** It listens in a session of its own, which `stopCardEar` ends. */
  own: boolean
  recognizer: Recognizer
}

/** `busy`: a recording uses the engine. */
export type ListenRefusal = { ok: false } & ({ reason: 'busy' } | NotReady)

interface OwnSession {
  manager: OfflineRecordingManager
  stream: MediaStream
  started: Promise<void>
  timer: ReturnType<typeof setTimeout>
}

let ownSession: OwnSession | null = null
/** The main process goes on with it until the engine has finished. Whoever opens the card again must not listen there. */
let endedSessionId: string | null = null

/**
 * Rejects when the microphone cannot be opened, and with the signal's reason. Either way nothing stays on. Whoever
 * listens ends it.
 */
export async function startCardListen(language: string, signal: AbortSignal): Promise<CardListen | ListenRefusal> {
  const decision = await decideLiveEngineNow(language, (settings) => settingsForCardLanguage(settings, language))
  const recognizer = recogniserForModel(decision.engine === 'local' ? decision.sttModelId : '')
  const heard = await openListen(signal)
  if (heard) return { ...heard, own: false, recognizer }
  if (isEngineTaken()) return { ok: false, reason: 'busy' }
  if (decision.engine === 'not-ready') return { ok: false, ...decision }
  try {
    await startOwnSession({ sttModelId: decision.sttModelId, language: toLocalEngineLanguage(language) }, signal)
    const latest = performance.now() + FIRST_SOUND_LIMIT_MS
    for (;;) {
      const listen = await openListen(signal)
      if (listen) return { ...listen, own: true, recognizer }
      if (performance.now() > latest) throw new Error('The main process did not hear the card')
      await delay(RETRY_INTERVAL_MS, signal)
    }
  } catch (error) {
    await stopCardEar()
    signal.throwIfAborted()
    // Another window may have taken the engine.
    if (errorMessage(error).endsWith('busy')) return { ok: false, reason: 'busy' }
    throw error
  }
}

/** Never rejects. */
export async function stopCardEar(): Promise<void> {
  const session = ownSession
  if (!session) return
  ownSession = null
  endedSessionId = session.manager.getSessionId()
  clearTimeout(session.timer)
  stopTracks(session.stream)
  session.started.catch(() => {})
  try {
    await session.manager.stop()
  } catch (error) {
    console.warn('[MetInPerson] the card session did not stop cleanly:', errorMessage(error))
  }
}

export function stopListening(id: string): void {
  desktop.offline.speakers.listenStop(id).catch(logFailure('[MetInPerson] still listening:'))
}

/** A model that knows only English hears nothing in another language. */
function settingsForCardLanguage(settings: LiveEngineSettings, language: string): LiveEngineSettings {
  const base = explicitLanguageCode(language)
  if (!base || base === 'en') return settings
  const unlessEnglish = (id?: string) => (id && englishOnlyModel(id) ? '' : id)
  return {
    ...settings,
    liveSttModelId: unlessEnglish(settings.liveSttModelId),
    batchSttModelId: unlessEnglish(settings.batchSttModelId),
    modelStates: settings.modelStates.filter(([id]) => !englishOnlyModel(id)),
  }
}

function englishOnlyModel(modelId: string): boolean {
  return /^whisper-.+[-.]en$/.test(modelId)
}

function recogniserForModel(modelId: string): Recognizer {
  return isStreamingAsrModelId(modelId) ? 'kroko' : 'whisper'
}

async function openListen(signal: AbortSignal): Promise<{ ok: true; id: string; sessionId: string } | null> {
  signal.throwIfAborted()
  const listen = await desktop.offline.speakers.listenStart().catch(logFailure('[MetInPerson] not listening:'))
  if (!listen?.ok) return null
  const isEnded = listen.sessionId === endedSessionId
  if (isEnded || signal.aborted) stopListening(listen.id)
  signal.throwIfAborted()
  return isEnded ? null : listen
}

/** By a recording of this page: its engine would be given to the card. */
function isEngineTaken(): boolean {
  const isIdle = ['idle', 'complete', 'error'].includes(offlineRecordingManager.getState().status)
  return !isIdle || ['starting', 'live'].includes(useScreenLivePreview.getState().status)
}

async function startOwnSession(engine: { sttModelId: string; language?: string }, signal: AbortSignal): Promise<void> {
  await stopCardEar()
  const { stream } = await openMicrophone(await findChosenMicrophone(), {
    echoCancellation: false,
    noiseSuppression: true,
    autoGainControl: true,
  })
  if (signal.aborted) stopTracks(stream)
  signal.throwIfAborted()
  const manager = new OfflineRecordingManager()
  const started = manager.startPreview(stream, engine)
  const timer = setTimeout(() => void stopCardEar(), OWN_SESSION_LIMIT_MS)
  ownSession = { manager, stream, started, timer }
  // The model may load for half a minute, and a card that is closed meanwhile must not wait for it.
  signal.addEventListener('abort', () => void stopCardEar(), { once: true })
  await started
}
