/** Moves each meeting's screen video on, until it is part of the meeting's recording. */
import { desktop } from '@renderer/lib/desktop'
import { sendRecording } from '@renderer/lib/upload/coordinator/send-recording'
import {
  listMeetingVideoLinks,
  type MeetingVideoLink,
  meetingVideoFileName,
  nextAttachStep,
  updateMeetingVideoLink,
} from './links'

let running: Promise<void> | null = null
let isWantedAgain = false

/** One pass at a time. Asked for during a pass, it resolves after one more. */
export function runMeetingVideoAttach(): Promise<void> {
  isWantedAgain = true
  running ??= passUntilSettled().finally(() => {
    running = null
  })
  return running
}

async function passUntilSettled(): Promise<void> {
  while (isWantedAgain) {
    isWantedAgain = false
    for (const link of listMeetingVideoLinks()) {
      await advanceMeetingVideoLink(link).catch((error: unknown) => {
        console.warn('[MeetingVideo] could not move the video of meeting', link.meetingSessionId, 'on:', error)
      })
    }
  }
}

async function advanceMeetingVideoLink(link: MeetingVideoLink): Promise<void> {
  if (nextAttachStep(link) !== 'enqueue' || !link.mediaId) return
  const row = await desktop.recorder.getSession(link.screenSessionId)
  if (!row?.mp4_path) throw new Error('its file is gone')
  const session = {
    sessionId: row.session_id,
    mp4Path: row.mp4_path,
    tempWebmPath: row.temp_video_path ?? '',
    duration: row.duration_sec ?? 0,
    mimeType: null,
  }
  const friendlyName = meetingVideoFileName(link.title, session)
  await sendRecording({ session, friendlyName, kind: 'meeting-video', meetingMediaId: link.mediaId })
  updateMeetingVideoLink(link.meetingSessionId, { state: 'queued' })
}
