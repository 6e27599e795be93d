/** The screen video beside a meeting, with the meeting's own sound. It follows the meeting and never changes it. */
import { stopTracks } from '@renderer/lib/audio/release'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { dismissNotify, notify } from '@renderer/lib/notify'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { CAPTURE_WINDOW_TOAST } from '@renderer/lib/screen/capture-window'
import { finalizeScreenRecording } from '@renderer/lib/screen/finalize'
import { parseQuality } from '@renderer/lib/screen/recorder/quality'
import { createScreenRecorder } from '@renderer/lib/screen/recorder/screen-recorder'
import type { ScreenRecorder, ShotRecorder } from '@renderer/lib/screen/recorder/types'
import { watchDiskSpace } from '@renderer/lib/screen/session/disk-space'
import { warningCallbacks } from '@renderer/lib/screen/session/warnings'
import { startAutoShots } from '@renderer/lib/screen/shots/auto-shots'
import { loadShotPref } from '@renderer/lib/screen/shots/preferences'
import { useMeetingSession } from '@renderer/meeting/session/session-store'
import { isSessionDiscarded } from '@renderer/meeting/state/discard-signal'
import { isMeetingLive, useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { getMeetingRecorder } from '@renderer/meeting/state/state-handler'
import { errorMessage } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import type { ScreenCaptureSource } from '@shared/recordings/screen-session'
import { SECOND, type Seconds } from '@shared/time/durations'
import { claimMeetingVideo } from './claims'
import {
  type MeetingVideoLink,
  meetingVideoLinkFor,
  putMeetingVideoLink,
  removeMeetingVideoLink,
  updateMeetingVideoLink,
} from './links'
import { useMeetingScreenLive } from './live-store'
import { attachWaitingVideos } from './use-meeting-video-attach'
import { meetingScreenWords } from './words'

const LOG_TAG = '[MeetingScreen]'
const TOAST_MS = 12 * SECOND
/** On a busy computer a new second is shown late, but never early, so the largest of several counts. */
const START_READINGS = 5
const START_FAILED_TOAST = 'meeting-screen-start-failed'

interface Run {
  meetingSessionId: string
  recorder: ScreenRecorder
  isPaused: boolean
  /** Stops following the meeting. */
  unfollow: Unsubscribe
  /** Once the files are finished. */
  release: Unsubscribe
}

/** At most one video in a window, from its start until its files are finished. */
export class MeetingScreenCapture {
  #run: Run | null = null
  #stopping: Promise<void> | null = null
  #stopAutoShots: Unsubscribe | null = null

  /** Waits for the sound of a meeting that is still starting. Returns false when no video records; why is shown. */
  async startBeside(meetingSessionId: string, source: ScreenCaptureSource): Promise<boolean> {
    if (this.#run || this.#stopping || useMeetingScreenLive.getState().startingFor) {
      console.warn(`${LOG_TAG} a screen capture is already running; not starting another`)
      return false
    }
    useMeetingScreenLive.setState({ startingFor: meetingSessionId })
    try {
      const sound = await soundOfMeeting(meetingSessionId)
      return sound !== null && (await this.#start(meetingSessionId, source, sound))
    } catch (error) {
      console.error(`${LOG_TAG} the screen could not be recorded:`, error)
      const { t } = getT(meetingScreenWords)
      const body = t('meetingScreenStartFailedBody')
      notify('error', t('meetingScreenStartFailed'), { id: START_FAILED_TOAST, body, duration: TOAST_MS })
      return false
    } finally {
      useMeetingScreenLive.setState({ startingFor: null })
    }
  }

  /** Returns the picture, or null when none was taken. */
  async captureScreenshot(): Promise<string | null> {
    const recorder = this.#run?.recorder
    const picture = await recorder?.captureScreenshot()
    if (!recorder || !picture) return null
    try {
      await desktop.recorder.saveScreenshot(recorder.getSessionId() ?? '', picture)
      countScreenshot()
      return picture.dataUrl
    } catch (error) {
      console.error(`${LOG_TAG} screenshot was not saved:`, error)
      return null
    }
  }

  /** Remembered by the switch that calls this. */
  setAutoShots(isOn: boolean): void {
    if (isOn && this.#run) {
      this.#stopAutoShots ??= startAutoShots(this.shotRecorder, () => this.#run?.isPaused !== false, countScreenshot)
    } else {
      this.#stopAutoShots?.()
      this.#stopAutoShots = null
    }
  }

  readonly shotRecorder: ShotRecorder = {
    getSessionId: () => this.#run?.recorder.getSessionId() ?? null,
    sampleChangeFrame: async () =>
      this.#run?.recorder.sampleChangeFrame() ?? { ok: false, transient: true, reason: 'not recording' },
    captureScreenshot: async (options) => this.#run?.recorder.captureScreenshot(options) ?? null,
    stopChangeSampler: () => this.#run?.recorder.stopChangeSampler(),
  }

  followMeeting(): void {
    const run = this.#run
    if (!run) return
    if (!isMeetingRecording(run.meetingSessionId)) return void this.stop()
    const isPaused = useMeetingStore.getState().status === 'paused'
    if (isPaused === run.isPaused) return
    run.isPaused = isPaused
    run.recorder[isPaused ? 'pause' : 'resume']()
    useMeetingScreenLive.setState({ isPaused })
  }

  /** Resolves when the files are finished, at once when there is no video. May be called more than once. */
  stop(): Promise<void> {
    const run = this.#run
    if (run) {
      this.setAutoShots(false)
      this.#run = null
      this.#stopping = this.#finish(run).finally(() => {
        this.#stopping = null
      })
    }
    return this.#stopping ?? Promise.resolve()
  }

  async #start(meetingSessionId: string, source: ScreenCaptureSource, sound: MediaStream): Promise<boolean> {
    const audio = sound.clone()
    const recorder = createScreenRecorder()
    recorder.setCallbacks({
      ...warningCallbacks,
      onWindowCaptureFallback(fallback) {
        warningCallbacks.onWindowCaptureFallback?.(fallback)
        // The film begins only now.
        noteStart(meetingSessionId, recorder)
      },
      // Nobody chose the quality for this meeting.
      onResolutionNotHonoured: undefined,
      onError: () => this.#endEarly(),
    })
    const quality = parseQuality(useScreenRecordingStore.getState().qualityPreset)
    const sources = { sourceId: source.id, displayId: source.display_id, microphone: false, systemAudio: false }
    try {
      await recorder.start({ ...sources, ...quality, audio })
    } catch (error) {
      stopTracks(audio)
      throw error
    }
    if (!isInStore(meetingSessionId)) {
      // Meanwhile the meeting has failed to start, or was discarded.
      await recorder.stop()
      stopTracks(audio)
      await discardVideo(recorder.getSessionId() ?? '')
      return false
    }
    const unclaim = claimMeetingVideo(meetingSessionId)
    // Stored by the main process too, since the link reaches the disk only seconds later.
    const link = putMeetingVideoLink(describeVideo(meetingSessionId, recorder.getSessionId() ?? ''))
    useMeetingStore.setState({ hasVideo: true })
    desktop.meeting
      .saveLiveState(meetingSessionId, { screenSessionId: link.screenSessionId })
      .catch(logFailure(`${LOG_TAG} the video is not known to a recovery:`))

    const unsubscribes = [useMeetingStore, useMeetingSession].map((store) =>
      store.subscribe(() => this.followMeeting()),
    )
    // A listener before this one may fail.
    const backstop = setInterval(() => this.followMeeting(), SECOND)
    // What is left of the disk is for the sound.
    const stopDiskWatch = watchDiskSpace({ onLow() {}, onFull: () => this.#endEarly('meetingScreenDiskFullBody') })
    this.#run = {
      meetingSessionId,
      recorder,
      isPaused: false,
      unfollow() {
        clearInterval(backstop)
        stopDiskWatch()
        for (const unsubscribe of unsubscribes) unsubscribe()
      },
      release() {
        stopTracks(audio)
        unclaim()
      },
    }
    dismissNotify(START_FAILED_TOAST)
    useMeetingScreenLive.setState({ live: meetingSessionId, isPaused: false, screenshotCount: 0, source })
    this.#discardWithMeeting(meetingSessionId)
    desktop.recorder
      .showBorder(source.id, source.display_id)
      .catch(logFailure(`${LOG_TAG} the border could not be shown:`))
    this.setAutoShots(loadShotPref('auto'))
    noteStart(meetingSessionId, recorder)
    this.followMeeting()
    return true
  }

  async #finish({ meetingSessionId, recorder, unfollow, release }: Run): Promise<void> {
    unfollow()
    useMeetingScreenLive.setState({ live: null, isPaused: false })
    desktop.recorder.hideBorder().catch(logFailure(`${LOG_TAG} the border could not be hidden:`))
    updateMeetingVideoLink(meetingSessionId, { state: 'finalizing' })
    try {
      await finishFiles(recorder)
      const { streamingSessionId, title } = useMeetingStore.getState()
      updateMeetingVideoLink(meetingSessionId, {
        state: 'ready',
        ...(isInStore(meetingSessionId) && { title: title ?? '', ...(streamingSessionId && { streamingSessionId }) }),
      })
      void attachWaitingVideos()
    } catch (error) {
      console.error(`${LOG_TAG} the screen video could not be finished:`, error)
      const message = errorMessage(error)
      updateMeetingVideoLink(meetingSessionId, { state: 'failed', error: message })
      const { t } = getT(meetingScreenWords)
      notify('error', t('meetingScreenFinishFailed'), {
        body: t('meetingScreenRecoverNotJoinedBody'),
        duration: TOAST_MS,
      })
    } finally {
      release()
    }
  }

  /** By default the recorded window was closed, or the recorder has failed. */
  #endEarly(body: 'meetingScreenEndedBody' | 'meetingScreenDiskFullBody' = 'meetingScreenEndedBody'): void {
    if (!this.#run) return
    const { t } = getT(meetingScreenWords)
    notify('warning', t('meetingScreenEnded'), { id: CAPTURE_WINDOW_TOAST, body: t(body), duration: TOAST_MS })
    void this.stop()
  }

  /** The video holds all that was said, so it goes with a discarded meeting. One whose start fails is discarded too. */
  #discardWithMeeting(meetingSessionId: string): void {
    let hasStopped = false
    const unfollowStop = useMeetingSession.subscribe(({ stoppedAt }) => {
      if (stoppedAt === null || hasStopped) return
      hasStopped = true
      // A call's window closes with the call, and after Stop nobody needs to hear of it.
      dismissNotify(CAPTURE_WINDOW_TOAST)
    })
    const unsubscribe = useMeetingStore.subscribe((_, before) => {
      if (isInStore(meetingSessionId)) return
      unfollowStop()
      unsubscribe()
      const hasNotStarted = before.awaitingCapture && !hasStopped
      if (hasNotStarted || isSessionDiscarded(meetingSessionId)) void this.#discard(meetingSessionId)
    })
  }

  async #discard(meetingSessionId: string): Promise<void> {
    await this.stop()
    const link = meetingVideoLinkFor(meetingSessionId)
    if (!link) return
    removeMeetingVideoLink(meetingSessionId)
    await discardVideo(link.screenSessionId)
  }
}

export const meetingScreenCapture = new MeetingScreenCapture()

/** Another recording that begins meanwhile has the main process finish this one by itself. */
async function finishFiles(recorder: ScreenRecorder): Promise<void> {
  try {
    await finalizeScreenRecording(recorder)
  } catch (error) {
    const row = await desktop.recorder.getSession(recorder.getSessionId() ?? '').catch(() => null)
    if (!row?.mp4_path) throw error
  }
}

async function discardVideo(screenSessionId: string): Promise<void> {
  await desktop.recorder
    .discardRecording(screenSessionId)
    .catch(logFailure(`${LOG_TAG} the video of a discarded meeting stays:`))
}

function countScreenshot(): void {
  useMeetingScreenLive.setState(({ screenshotCount }) => ({ screenshotCount: screenshotCount + 1 }))
}

function isInStore(meetingSessionId: string): boolean {
  return useMeetingStore.getState().meetingSessionId === meetingSessionId
}

function isMeetingRecording(meetingSessionId: string): boolean {
  const isStopped = useMeetingSession.getState().stoppedAt !== null
  return isInStore(meetingSessionId) && isMeetingLive() && !isStopped
}

/** Null when the meeting ends before its devices are open. */
function soundOfMeeting(meetingSessionId: string): Promise<MediaStream | null> {
  return new Promise((resolve) => {
    const check = () => {
      const isRecording = isMeetingRecording(meetingSessionId)
      const sound = isRecording ? getMeetingRecorder().getSavedRecordingStream() : null
      if (isRecording && !sound) return
      unsubscribe()
      resolve(sound)
    }
    const unsubscribe = useMeetingStore.subscribe(check)
    check()
  })
}

/** The meeting's clock shows whole seconds, so it is read at the moment when a new one begins. */
function noteStart(meetingSessionId: string, recorder: ScreenRecorder): void {
  let startsAtSec: Seconds = 0
  let secondsLeft = START_READINGS
  const unsubscribe = useMeetingStore.subscribe(({ duration }, before) => {
    if (duration === before.duration) return
    if (--secondsLeft === 0) unsubscribe()
    startsAtSec = Math.max(startsAtSec, duration - recorder.getElapsedSeconds())
    if (isMeetingRecording(meetingSessionId)) updateMeetingVideoLink(meetingSessionId, { startsAtSec })
  })
}

function describeVideo(meetingSessionId: string, screenSessionId: string): MeetingVideoLink {
  const { isOfflineMode, streamingSessionId, title } = useMeetingStore.getState()
  return {
    meetingSessionId,
    screenSessionId,
    engine: isOfflineMode ? 'local' : 'cloud',
    streamingSessionId: isOfflineMode ? null : streamingSessionId,
    title: title ?? '',
    state: 'recording',
    mediaId: null,
    transcriptId: null,
    createdAt: Date.now(),
    updatedAt: Date.now(),
  }
}
