/*
 * Samples the recorded picture on a timer and lets a detector decide when it differs enough to be
 * saved as a screenshot. Each tick passes through `sample`, which ends in a marked shot, a counted
 * failure or nothing to do. Enough failures in a row end the loop just as the returned function
 * does, and are also reported.
 */
import { desktop } from '@renderer/lib/desktop'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import type { Unsubscribe } from '@shared/events'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { AutoShotDetector } from '../changes/auto-shot-detector'
import type { ShotRecorder } from '../recorder/types'
import { type AddShot, takeAutoShot } from './take'

const SAMPLE_EVERY_MS: Milliseconds = SECOND
/** A window that is minimised for a while gives no pictures either, and counts as transient. */
const MAX_FAILURES_IN_A_ROW = 5
const MAX_REASON_LENGTH = 300

/** Takes a screenshot whenever the picture has changed, until the returned function is called or it keeps failing. */
export function startAutoShots(recorder: ShotRecorder, isPaused: () => boolean, add?: AddShot): Unsubscribe {
  const detector = new AutoShotDetector()
  const sessionId = recorder.getSessionId() ?? ''
  let isRunning = true
  // A sample can outlast the interval. Ticks that come meanwhile are dropped, so two captures
  // never overlap.
  let isBusy = false
  let failures = 0
  let taken = 0
  let listed = countListed()
  // Asked again after a wait, because the loop may have been stopped or another session begun
  // meanwhile.
  const isCurrent = () => isRunning && recorder.getSessionId() === sessionId
  const timer = setInterval(() => void tick(), SAMPLE_EVERY_MS)

  async function tick(): Promise<void> {
    if (isBusy || isPaused()) return
    isBusy = true
    try {
      await sample()
    } catch (error) {
      fail(String(error))
    } finally {
      isBusy = false
    }
  }

  async function sample(): Promise<void> {
    const sampled = await recorder.sampleChangeFrame()
    if (!isCurrent()) return
    if (!sampled.ok) {
      // A transient miss neither adds to the run of failures nor clears it.
      if (!sampled.transient) fail(sampled.reason)
      return
    }
    const now = performance.now()
    const decision = detector.push(sampled.frame, now)
    // Any change in the count is taken as a new thumbnail, a deletion too. With the default `add`,
    // the loop's own shot also shows up here at the next usable sample.
    const hasNewThumbnail = listed !== countListed()
    listed = countListed()
    if (hasNewThumbnail && document.hasFocus()) {
      // This window is on the recorded screen, and shows one picture more. Of that there must be no screenshot.
      detector.markShot(sampled.frame, now)
    } else if (decision === 'capture') {
      // Leaving here skips both the mark and the reset below, so the same picture can be tried
      // again and the failures add up.
      if (!(await takeAutoShot(recorder, sessionId, isCurrent, add))) return fail('screenshots could not be taken')
      detector.markShot(sampled.frame, now)
      taken++
    }
    failures = 0
  }

  function fail(reason: string): void {
    // Failures one to four return here. The fifth stops the loop before reporting, so a later
    // failure cannot report again.
    if (++failures < MAX_FAILURES_IN_A_ROW || !isRunning) return
    console.warn('[auto-screenshots] stopped:', reason)
    stop()
    const payload = { reason: reason.slice(0, MAX_REASON_LENGTH), autoShots: taken }
    const eventType = 'screen_recording_auto_screenshots_stopped'
    desktop.recorder.reportAudioHealthEvent({ sessionId, eventType, severity: 'warning', payload }).catch(() => {})
  }

  function stop(): void {
    if (!isRunning) return
    isRunning = false
    clearInterval(timer)
    recorder.stopChangeSampler()
  }

  return stop
}

function countListed(): number {
  return useScreenRecordingStore.getState().screenshots.length
}
