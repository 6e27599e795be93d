/** Which meeting runs, in which window, and how to get back to it. */

import type { MainStatePayload, RecordingKind } from '@bridge/namespaces/recording'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { isMeetingLive } from './meeting-store'

/** `reattach` keeps the page from starting a new meeting. */
export const MEETING_PAGE_ROUTE = '/record?tab=meeting&reattach=1'

interface ActiveMeetingSnapshot {
  active: boolean
  /** It is this window's. */
  isHere: boolean
  /** The capture that the main process knows of. */
  mainKind: RecordingKind
}

export function readMainProcessRecording(): Promise<MainStatePayload | null> {
  return desktop.recording.getState().catch(logFailure('[Meeting] could not read the recording state:'))
}

/** Never rejects: a main process that cannot be read counts as idle. */
export async function getActiveMeetingSnapshot(): Promise<ActiveMeetingSnapshot> {
  const isHere = isMeetingLive()
  const mainKind = (await readMainProcessRecording())?.kind ?? 'none'
  return { active: isHere || mainKind === 'meeting', isHere, mainKind }
}

/** Shows the running meeting wherever it is. It never starts one, and a step that fails moves on to the next. */
export async function reattachToActiveMeeting(
  navigate: (route: string) => unknown,
  snapshot?: ActiveMeetingSnapshot,
): Promise<void> {
  const skip = logFailure('[Meeting] a step back to the meeting failed:')
  if ((await desktop.recording.focusOwner().catch(skip))?.focused) return
  if ((await desktop.notes.focusPanel().catch(skip))?.focused) return

  const { isHere } = snapshot ?? (await getActiveMeetingSnapshot())
  if (!isHere && (await desktop.notes.reopenPanel().catch(skip))?.opened) return
  navigate(MEETING_PAGE_ROUTE)
}

/** What this window's own stores say it captures. */
export function readLocalCaptureKind(): RecordingKind {
  if (isMeetingLive()) return 'meeting'
  return useScreenRecordingStore.getState().globalRecordingMode
}
