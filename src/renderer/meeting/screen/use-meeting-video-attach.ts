/** Brings each screen video and the recording that its meeting became together, also after a restart. */
import { desktop, logFailure } from '@renderer/lib/desktop'
import { type SaveEvent, saveEvents } from '@renderer/meeting/save/events'
import { isMeetingPageMounted } from '@renderer/meeting/state/meeting-page'
import { useEffect } from 'react'
import { isMeetingVideoClaimed } from './claims'
import {
  linkStateAtLaunch,
  listMeetingVideoLinks,
  type MeetingVideoLink,
  meetingVideoLinkFor,
  nextAttachStep,
  removeMeetingVideoLink,
  updateMeetingVideoLink,
} from './links'

const ALL_MEETINGS = 1_000_000

/** Mount it once in a window. */
export function useMeetingVideoAttach(): void {
  useEffect(() => {
    const settling = settleMeetingVideoLinksAtLaunch().catch(logFailure('[MeetingVideo] settled at the next launch:'))
    settling.then(attachWaitingVideos).catch(logFailure('[MeetingVideo] not taken up again:'))
    releaseVideosOfDeletedMeetings().catch(logFailure('[MeetingVideo] the meetings were not read:'))
    return saveEvents.on('save-event', (event) => {
      if (handleMeetingVideoSaveEvent(event)) void attachWaitingVideos()
    })
  }, [])
}

/** A window without such videos loads none of the code that moves them on. */
export async function attachWaitingVideos(): Promise<void> {
  if (listMeetingVideoLinks().every((link) => nextAttachStep(link) === 'done')) return
  const { runMeetingVideoAttach } = await import('./attach')
  await runMeetingVideoAttach()
}

/** Videos that no window records or edits any more are taken as they are. */
export async function settleMeetingVideoLinksAtLaunch(): Promise<void> {
  const unsettled = listMeetingVideoLinks().filter(({ state }) => linkStateAtLaunch(state) !== state)
  if (unsettled.length === 0 || (await desktop.recording.getState()).kind !== 'none') return
  for (const { meetingSessionId, state } of unsettled) {
    if (await isMeetingVideoClaimed(meetingSessionId)) continue
    updateMeetingVideoLink(meetingSessionId, { state: linkStateAtLaunch(state) })
  }
}

/** Once its meeting was deleted for good, such a video is a screen recording like any other. */
export async function releaseVideosOfDeletedMeetings(): Promise<void> {
  const joined = listMeetingVideoLinks().filter((link) => link.transcriptId && nextAttachStep(link) === 'done')
  if (joined.length === 0) return
  const meetings = new Set((await desktop.meetingSessions.list(ALL_MEETINGS)).map(({ id }) => id))
  for (const { meetingSessionId } of joined) {
    if (!meetings.has(meetingSessionId)) removeMeetingVideoLink(meetingSessionId)
  }
}

/** Returns whether the event says where the meeting of a video is. */
export function handleMeetingVideoSaveEvent(event: SaveEvent): boolean {
  const ids = idsFromSaveEvent(event)
  const link = ids && meetingVideoLinkFor(event.sessionId)
  if (!link) return false
  // Away from the meeting's page nobody will open the editor.
  const isLeftAlone = link.state === 'editing' && !isMeetingPageMounted()
  updateMeetingVideoLink(event.sessionId, { ...ids, ...(isLeftAlone && { state: 'ready' }) })
  return true
}

function idsFromSaveEvent(event: SaveEvent): Pick<MeetingVideoLink, 'mediaId' | 'transcriptId'> | null {
  if (event.type === 'upload-stored') return event.mediaId ? { mediaId: event.mediaId, transcriptId: null } : null
  if (event.type !== 'upload-complete' || event.nothingSaved || !event.mediaId) return null
  return { mediaId: event.mediaId, transcriptId: event.transcriptId || null }
}
