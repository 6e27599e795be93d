/** A screen recording of this window, from Record to the editor. It goes on while the person is on other pages. */
import { findChosenMicrophone } from '@renderer/lib/audio/devices/choice'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { explainError, sentenceIn } from '@renderer/lib/errors'
import { getT } from '@renderer/lib/i18n'
import { pushRecordingStateToMain } from '@renderer/lib/live/main-state'
import { loadStartEngine } from '@renderer/lib/local-mode/start-engine'
import { screenEditorHref } from '@renderer/lib/navigation/open-recording'
import { notify } from '@renderer/lib/notify'
import { isCapturingScreen, useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { errorMessage } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import type { LiveTranscriptFallback } from '@shared/recordings/live-fallback'
import type { ScreenCaptureSource } from '@shared/recordings/screen-session'
import { toLocalEngineLanguage } from '@shared/text/live-languages'
import { create } from 'zustand'
import { finalizeScreenRecording } from '../finalize'
import { rememberScreenLiveTranscript } from '../preview/kept-transcripts'
import { startScreenLivePreview, stopScreenLivePreview } from '../preview/live-preview'
import { parseQuality } from '../recorder/quality'
import { createScreenRecorder } from '../recorder/screen-recorder'
import type { RecordingOptions } from '../recorder/types'
import { startAutoShots } from '../shots/auto-shots'
import { loadShotPref } from '../shots/preferences'
import { captureAndSaveScreenshot } from '../shots/take'
import { screenWords } from '../words'
import { watchDiskSpace } from './disk-space'
import { rememberStartOptions, useScreenEngineStore } from './start-options'
import { refreshRecentScreenSessions, screenSessionAlreadySaved } from './stored-sessions'
import { clearScreenWarnings, useScreenWarningsStore, warningCallbacks } from './warnings'
import { screenSessionWords } from './words'

interface ScreenStart {
  isStarting: boolean
  /** Why the last recording did not begin, or was not finished. */
  problem: string | null
}

export const useScreenStartStore = create<ScreenStart>(() => ({ isStarting: false, problem: null }))

/** `no-source` and `unsaved` are for the person to settle first. A refusal or a failure is shown already. */
type StartOutcome = 'started' | 'not-started' | 'no-source' | 'unsaved'

const SOURCE_ERRORS = ['NotAllowedError', 'NotFoundError', 'NotReadableError', 'AbortError']

class ScreenRecording {
  readonly recorder = createScreenRecorder()
  #stopDiskWatch: Unsubscribe = () => {}
  #stopAutoShots: Unsubscribe | null = null
  #ending: Promise<void> | null = null

  async start(): Promise<StartOutcome> {
    if (useScreenStartStore.getState().isStarting) return 'not-started'
    useScreenStartStore.setState({ isStarting: true, problem: null })
    try {
      if (await isRefusedByAnother()) return 'not-started'
      const { selectedSource, session } = recordingState()
      if (!selectedSource) return 'no-source'
      if (session && !(await screenSessionAlreadySaved(session.sessionId, session.mp4Path ?? session.tempWebmPath))) {
        return 'unsaved'
      }
      forgetFinishedSession()
      await this.#start(selectedSource)
      return 'started'
    } catch (error) {
      console.error('[ScreenRecordingTab] the recording did not start:', error)
      recordingState().setGlobalRecordingMode('none')
      useScreenStartStore.setState({ problem: describeStartFailure(error) })
      return 'not-started'
    } finally {
      useScreenStartStore.setState({ isStarting: false })
    }
  }

  /** Resolves when the file is finished and the editor opens, or when the reason why it isn't is shown. */
  stop(): Promise<void> {
    return this.#end()
  }

  takeScreenshot(): Promise<string | null> {
    return captureAndSaveScreenshot(this.recorder)
  }

  /** Remembered for the next recording too, by the switch that calls this. */
  setAutoShots(isOn: boolean): void {
    if (!isOn) {
      this.#stopAutoShots?.()
      this.#stopAutoShots = null
    } else if (isCapturingScreen()) {
      this.#stopAutoShots ??= startAutoShots(this.recorder, () => this.recorder.getState() === 'paused')
    }
  }

  async #start(source: ScreenCaptureSource): Promise<void> {
    const { setGlobalRecordingMode, setAudioStream, setPhase } = recordingState()
    const { language, engine: picked } = useScreenEngineStore.getState()
    const engine = picked ?? (await loadStartEngine())
    clearScreenWarnings()
    this.#followRecorder()
    // From here on no other recording starts in this window.
    setGlobalRecordingMode('screen')
    await this.recorder.start(await recordingOptions(source))

    const stream = this.recorder.getAudioStream()
    setAudioStream(stream)
    setPhase('recording')
    rememberStartOptions(this.recorder.getSessionId() ?? '', engine, language, source.name)
    desktop.tray.updateRecordingState(true)
    desktop.recorder
      .showBorder(source.id, source.display_id)
      .catch(logFailure('[ScreenRecordingTab] the border could not be shown:'))
    if (engine === 'local') void startScreenLivePreview({ stream, language: toLocalEngineLanguage(language || 'auto') })
    this.setAutoShots(loadShotPref('auto'))
    this.#stopDiskWatch = watchDiskSpace({
      onLow: warnOfLowDisk,
      onFull: () => void this.#end(getT(screenSessionWords).t('screenRecDiskFull')),
    })
  }

  #followRecorder(): void {
    const { setDuration, setAudioLevel, setPhase } = recordingState()
    this.recorder.setCallbacks({
      ...warningCallbacks,
      onDurationTick: setDuration,
      onAudioLevel: setAudioLevel,
      onStateChange(state) {
        if (state === 'idle' || !isCapturingScreen()) return
        setPhase(state)
        pushRecordingStateToMain({ paused: state === 'paused' })
      },
      onError: (error) => void this.#end(errorMessage(error)),
    })
  }

  /** With a reason, nobody pressed Stop. */
  #end(reason?: string): Promise<void> {
    if (!isCapturingScreen()) return this.#ending ?? Promise.resolve()
    this.#ending = this.#finish(reason)
    return this.#ending
  }

  async #finish(reason?: string): Promise<void> {
    const { setPhase, setGlobalRecordingMode, setSession } = recordingState()
    const transcript = stopScreenLivePreview().catch((error) => {
      console.warn('[ScreenRecordingTab] live preview stop failed (the recording stops anyway):', error)
      return null
    })
    setPhase('processing')
    useScreenWarningsStore.setState({ silentComputer: null })
    this.#stopDiskWatch()
    this.setAutoShots(false)
    desktop.recorder.hideBorder().catch(logFailure('[ScreenRecordingTab] the border could not be hidden:'))
    setGlobalRecordingMode('none')
    if (reason) notify('error', getT(screenSessionWords).t('screenRecEnded'), { body: reason, duration: Infinity })

    try {
      const session = await finalizeScreenRecording(this.recorder, {
        onRecorderStopped(sessionId) {
          tellRecorderStopped()
          keepTranscript(sessionId, transcript)
        },
      })
      keepTranscript(session.sessionId, transcript)
      setSession(session)
      setPhase('editing')
      openEditor(session.sessionId)
    } catch (error) {
      console.error('[ScreenRecordingTab] the recording could not be finished:', error)
      tellRecorderStopped()
      const problem = sentenceIn(errorMessage(error)) ?? getT(screenWords).t('screenRecProcessFailed')
      useScreenStartStore.setState({ problem })
      setPhase('idle')
    } finally {
      refreshRecentScreenSessions()
    }
  }
}

export const screenRecording = new ScreenRecording()

/** Forgets the last recording in this page. Its files and its row stay; so does what was picked for the next one. */
export function forgetFinishedSession(): void {
  useScreenRecordingStore.setState({
    session: null,
    screenshots: [],
    trimRange: null,
    duration: 0,
    encodingProgress: 0,
  })
}

/** Until then a quit must still wait for the end of the film. A meeting that has begun meanwhile is still recorded. */
function tellRecorderStopped(): void {
  if (recordingState().globalRecordingMode !== 'meeting') desktop.tray.updateRecordingState(false)
}

function recordingState() {
  return useScreenRecordingStore.getState()
}

/** One recording at a time, in all windows. The files of the last one must be finished before the next begins. */
async function isRefusedByAnother(): Promise<boolean> {
  const { globalRecordingMode, phase } = recordingState()
  const main = await desktop.recording.getState().catch(() => null)
  const running = globalRecordingMode === 'none' ? (main?.kind ?? 'none') : globalRecordingMode
  if (running === 'none' && phase !== 'processing') return false

  const { t } = getT(screenSessionWords)
  const kind = running === 'none' ? 'saving' : running === 'screen' ? 'other' : running
  notify('error', t('recordAlreadyInProgress'), { body: t('recordActiveStopFirst', { kind }) })
  return true
}

function describeStartFailure(error: unknown): string {
  const { t } = getT(screenSessionWords)
  const isSourceRefused = error instanceof DOMException && SOURCE_ERRORS.includes(error.name)
  return isSourceRefused ? t('screenRecSourceRefused') : t('screenRecNotStarted', { reason: explainError(error) })
}

async function recordingOptions(source: ScreenCaptureSource): Promise<RecordingOptions> {
  const { audioConfig, qualityPreset } = recordingState()
  const { microphone, systemAudio, micDeviceId } = audioConfig
  return {
    sourceId: source.id,
    displayId: source.display_id,
    microphone,
    systemAudio,
    micDeviceId: micDeviceId ?? (await findChosenMicrophone()),
    ...parseQuality(qualityPreset),
  }
}

function keepTranscript(sessionId: string | null, transcript: Promise<LiveTranscriptFallback | null>): void {
  useScreenRecordingStore.setState({ audioStream: null })
  if (sessionId) rememberScreenLiveTranscript(sessionId, transcript)
}

function warnOfLowDisk(freeGB: number): void {
  const { t, number } = getT(screenSessionWords)
  notify('warning', t('screenRecDiskLow'), { body: t('screenRecDiskLowBody', { free: number(freeGB) }) })
}

/** Whoever has gone to another page meanwhile is not taken away from it. */
function openEditor(sessionId: string): void {
  const open = () => {
    location.hash = screenEditorHref(sessionId)
  }
  const { t } = getT(screenSessionWords)
  if (location.hash.startsWith('#/record')) open()
  else
    notify('success', t('screenRecReady'), { action: { label: t('screenRecOpen'), onClick: open }, duration: Infinity })
}
