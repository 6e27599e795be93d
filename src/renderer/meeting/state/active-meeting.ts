/** Which meeting runs, in which window, and how to get back to it. */

import type { MainStatePayload, RecordingKind } from '@bridge/namespaces/recording'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { isLiveMeetingStatus, type MeetingStatus } from './meeting-state'
import { isMeetingLive, useMeetingStore } from './meeting-store'

/** `reattach` keeps the page from starting a new meeting. */
export const MEETING_PAGE_ROUTE = '/record?tab=meeting&reattach=1'

interface ActiveMeetingSnapshot {
  active: boolean
  meetingSessionId: string | null
  title: string | null
  source: 'none' | 'local-store' | 'main-process' | 'both'
  mainKind: RecordingKind
  /** This window's meeting has stopped and is being saved. */
  localSaving: boolean
}

export function readMainProcessRecording(): Promise<MainStatePayload | null> {
  return desktop.recording.getState().catch(logFailure('[Meeting] could not read the recording state:'))
}

/** Never rejects: a main process that cannot be read counts as idle. */
export async function getActiveMeetingSnapshot(): Promise<ActiveMeetingSnapshot> {
  const store = useMeetingStore.getState()
  const main = await readMainProcessRecording()
  const here = isLiveMeetingStatus(store.status) ? store : null
  const inMain = main?.kind === 'meeting' ? main : null
  return {
    active: Boolean(here || inMain),
    meetingSessionId: inMain?.meetingSessionId ?? here?.meetingSessionId ?? null,
    title: inMain?.title ?? here?.title ?? null,
    source: inMain ? (here ? 'both' : 'main-process') : here ? 'local-store' : 'none',
    mainKind: main?.kind ?? 'none',
    localSaving: store.status === 'enhancing',
  }
}

/** Shows the running meeting wherever it is. It never starts one, and a step that fails moves on to the next. */
export async function reattachToActiveMeeting(
  navigate: (route: string) => unknown,
  snapshot?: ActiveMeetingSnapshot,
): Promise<void> {
  const skip = logFailure('[Meeting] a step back to the meeting failed:')
  if ((await desktop.recording.focusOwner().catch(skip))?.focused) return
  if ((await desktop.notes.focusPanel().catch(skip))?.focused) return

  const { source } = snapshot ?? (await getActiveMeetingSnapshot())
  const runsHere = source === 'both' || source === 'local-store'
  if (!runsHere && (await desktop.notes.reopenPanel().catch(skip))?.opened) return
  navigate(MEETING_PAGE_ROUTE)
}

/** What this window's own stores say it captures. */
export function readLocalCaptureKind(): RecordingKind {
  if (isMeetingLive()) return 'meeting'
  return useScreenRecordingStore.getState().globalRecordingMode
}

/** A meeting that has stopped is no capture, so the next one may start while it is saved. */
export function effectiveLocalCaptureMode(kind: RecordingKind, status: MeetingStatus): RecordingKind {
  return kind === 'meeting' && !isLiveMeetingStatus(status) ? 'none' : kind
}

export function shouldStartMeetingFromLink(status: MeetingStatus, isReattach: boolean): boolean {
  return !isReattach && !isLiveMeetingStatus(status)
}
