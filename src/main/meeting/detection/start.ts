/** Notices calls on this computer, and offers to write them down. */

import { recorder } from '@bridge/namespaces/recorder'
import { runInBackground } from '@main/background'
import { getSetting } from '@main/database/settings'
import { combineStops, type Service } from '@main/lifecycle'
import { showNotification } from '@main/notifications'
import { isFlowOverlaysEnabled, resolveMeetingBar } from '@main/overlays/config'
import { isRecording, onRecordingActivityChanged } from '@main/recording/is-recording'
import { getRecordingState } from '@main/recording/state'
import { getShell } from '@main/shell'
import { showMainWindowAt } from '@main/window/main-window'
import { broadcast } from '@main/window/push'
import { createLogger } from '@node/log'
import { MINUTE } from '@shared/time/durations'
import { MeetingDetector } from './detector'
import { describeMeeting, type MeetingBar, showMeetingNotificationBar } from './notification-bar'
import type { DetectedMeeting } from './parse'
import { MeetingDetectionService } from './service'

const log = createLogger('Main')

/** Whoever has not answered by then does not want to, and the bar would cover the call. */
const OFFER_TIME_MS = 2 * MINUTE

let service: MeetingDetectionService | null = null
/** The platforms of the calls that went on at some time during the running meeting. */
const callsOfMeeting = new Set<string>()

export function getActiveMeetings(): DetectedMeeting[] {
  return service?.getActiveMeetings() ?? []
}

/** Also true when no call was noticed: people also meet in a room. */
export function isCallStillActive(): boolean {
  return callsOfMeeting.size === 0 || getActiveMeetings().some(({ platform }) => callsOfMeeting.has(platform))
}

export function startMeetingDetection(
  { activity }: { activity: { isMeetingDetectionPollPaused(): boolean } },
  detection = new MeetingDetectionService(createDetector(() => activity.isMeetingDetectionPollPaused())),
): Service {
  service = detection
  const stop = combineStops(
    offerMeetings(detection),
    detection.on('active-changed', () => {
      noteCalls()
      broadcast(recorder.onMeetingSourceHint)
    }),
    onRecordingActivityChanged(noteCalls),
    () => detection.stop(),
  )
  return { afterStartUp: () => detection.start(), stop }
}

/** On Linux a look starts no program, so it need not wait: the end of a call shows while its words are transcribed here. */
function createDetector(isBusy: () => boolean): MeetingDetector {
  const { app, otherPrograms } = getShell()
  const { platform } = app
  return new MeetingDetector({ platform, otherPrograms, isPaused: () => platform !== 'linux' && isBusy() })
}

function noteCalls(): void {
  if (getRecordingState().kind !== 'meeting') callsOfMeeting.clear()
  else for (const { platform } of getActiveMeetings()) callsOfMeeting.add(platform)
}

/** One offer at a time. A second call gets its own once the first has been answered, unless something records by then. */
function offerMeetings(detection: MeetingDetectionService): () => void {
  let waiting: DetectedMeeting[] = []
  let offered: DetectedMeeting | null = null
  let bar: MeetingBar | null = null
  let timer: NodeJS.Timeout | undefined
  let wakes = 0

  const isActive = ({ platform }: DetectedMeeting) =>
    detection.getActiveMeetings().some((meeting) => meeting.platform === platform)

  async function offer(meeting: DetectedMeeting): Promise<void> {
    offered = meeting
    const known = isFlowOverlaysEnabled() ? await resolveMeetingBar(meeting.platform) : null
    if (isRecording() || !isActive(meeting)) {
      offerNext()
      return
    }
    // The page starts the meeting on the event that it has just named.
    const route = isFlowOverlaysEnabled() ? '/record?tab=meeting&bar=1' : '/record?tab=meeting'
    const wakesBefore = wakes
    const accept = () => {
      // The recording that is being prepared has the other calls in it, too.
      waiting = []
      // A notification may be clicked hours later: the start screen opens, and nothing records by itself. After a sleep
      // it takes some looks until the end of a call is known.
      const isStillOn = isActive(meeting) && wakes === wakesBefore
      showMainWindowAt(isStillOn ? route : '/record?tab=meeting')
    }
    const text = describeMeeting(meeting.platform, known)
    if (getShell().supports('overlays')) {
      bar = showMeetingNotificationBar(text, accept, offerNext)
      timer = setTimeout(() => bar?.close(), OFFER_TIME_MS)
    } else {
      showNotification(text.title, text.detail, {}, accept)
      offerNext()
    }
  }

  function offerNext(): void {
    clearTimeout(timer)
    bar = null
    offered = null
    const next = waiting.shift()
    if (next) runInBackground('[Main] the offer to record a meeting', () => offer(next))
  }

  return combineStops(
    detection.on('meeting-detected', (meeting) => {
      const { platform, processName } = meeting
      log.info(`Meeting detected: ${platform} (${processName})`)
      if (getSetting(`detect_${platform}`) === 'false') {
        log.info(`Skipping ${platform} notification - disabled in settings`)
      } else if (isRecording()) {
        log.info('Skipping meeting notification - recording already in progress')
      } else {
        waiting.push(meeting)
        if (!offered) offerNext()
      }
    }),
    detection.on('active-changed', () => {
      waiting = waiting.filter(isActive)
      if (offered && !isActive(offered)) bar?.close()
    }),
    onRecordingActivityChanged(() => {
      if (!isRecording()) return
      waiting = []
      bar?.close()
    }),
    getShell().power.on('resume', () => void wakes++),
    () => {
      waiting = []
      bar?.close()
    },
  )
}
