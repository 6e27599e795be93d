/** Moves each meeting's screen video on, until it is part of the meeting's recording. */
import { desktop } from '@renderer/lib/desktop'
import { withLock } from '@renderer/lib/locks'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { rememberMeetingVideoStart } from '@renderer/lib/recording/screen-start-choices'
import { getTranscript } from '@renderer/lib/transcript/requests'
import { sendRecording } from '@renderer/lib/upload/coordinator/send-recording'
import { savedIdsOf } from '@renderer/meeting/save/rows'
import type { StagingId } from '@shared/ids'
import { localIdOf, localStagingIdOf as transcriptIdOf } from '@shared/recordings/ids'
import { MINUTE } from '@shared/time/durations'
import {
  listMeetingVideoLinks,
  localStagingIdOf,
  type MeetingVideoLink,
  meetingVideoFileName,
  meetingVideoLinkFor,
  nextAttachStep,
  putMeetingVideoLink,
  updateMeetingVideoLink,
} from './links'

const RETRY_LATER_MS = MINUTE

let running: Promise<void> | null = null
let isWantedAgain = false
let stopWaiting: (() => void) | null = null

/** One pass at a time. Asked for during a pass, it resolves after one more. */
export function runMeetingVideoAttach(): Promise<void> {
  isWantedAgain = true
  running ??= withLock('meeting-videos', passUntilSettled).finally(() => {
    running = null
  })
  return running
}

interface RecoveredMeeting {
  meetingSessionId: string
  clientStagingId: StagingId
  /** Of the screen that was recorded beside it, if the main process knows one. */
  screenSessionId: string | null
  title?: string
}

/** For a meeting on this computer that was made into a recording after a crash. `pending`: it is tried again later. */
export async function joinRecoveredMeetingVideo(
  meeting: RecoveredMeeting,
): Promise<'none' | 'attached' | 'skipped' | 'pending'> {
  const { meetingSessionId, clientStagingId, screenSessionId, title = '' } = meeting
  const transcriptId = transcriptIdOf(clientStagingId)
  if (!localStagingIdOf({ engine: 'local', transcriptId, mediaId: null })) return 'none'
  const link = meetingVideoLinkFor(meetingSessionId) ?? describeLostVideo(meetingSessionId, screenSessionId, title)
  if (link?.engine !== 'local') return 'none'
  if (link.localAttach === 'attached' && link.transcriptId === transcriptId) return 'attached'

  putMeetingVideoLink({
    ...link,
    state: 'ready',
    mediaId: localIdOf(clientStagingId),
    transcriptId,
    localAttach: undefined,
    error: undefined,
  })
  await runMeetingVideoAttach()
  return meetingVideoLinkFor(meetingSessionId)?.localAttach ?? 'pending'
}

function describeLostVideo(
  meetingSessionId: string,
  screenSessionId: string | null,
  title: string,
): MeetingVideoLink | null {
  if (!screenSessionId) return null
  const now = Date.now()
  return {
    meetingSessionId,
    screenSessionId,
    engine: 'local',
    streamingSessionId: null,
    title,
    state: 'ready',
    mediaId: null,
    transcriptId: null,
    createdAt: now,
    updatedAt: now,
  }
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

async function advanceMeetingVideoLink(waiting: MeetingVideoLink): Promise<void> {
  const link = nextAttachStep(waiting) === 'wait-save' ? await addSavedIds(waiting) : waiting
  const step = nextAttachStep(link)
  const clientStagingId = localStagingIdOf(link)
  if (step === 'enqueue' && link.mediaId) await sendToMeeting(link, link.mediaId)
  else if (step === 'attach-local' && clientStagingId) await attachHere(link, clientStagingId)
}

/** The link may not know that the meeting is saved: a crash takes the last seconds of local storage. */
async function addSavedIds(link: MeetingVideoLink): Promise<MeetingVideoLink> {
  const row = await desktop.saveQueue.get(link.meetingSessionId)
  const ids = row && savedIdsOf(row)
  return (ids && updateMeetingVideoLink(link.meetingSessionId, ids)) ?? link
}

async function sendToMeeting(link: MeetingVideoLink, meetingMediaId: string): Promise<void> {
  const { meetingSessionId, screenSessionId, title, startsAtSec } = link
  const row = await desktop.recorder.getSession(screenSessionId)
  if (!row?.mp4_path) {
    updateMeetingVideoLink(meetingSessionId, { state: 'failed', error: 'The video is not on this computer' })
    return
  }
  const session = {
    sessionId: row.session_id,
    mp4Path: row.mp4_path,
    tempWebmPath: row.temp_video_path ?? '',
    duration: row.duration_sec ?? 0,
    mimeType: null,
  }
  if (startsAtSec !== undefined) rememberMeetingVideoStart(screenSessionId, startsAtSec)
  await sendRecording({
    session,
    friendlyName: meetingVideoFileName(title, session),
    kind: 'meeting-video',
    meetingMediaId,
  })
  updateMeetingVideoLink(meetingSessionId, { state: 'queued' })
}

async function attachHere(link: MeetingVideoLink, clientStagingId: StagingId): Promise<void> {
  const { meetingSessionId, screenSessionId, startsAtSec } = link
  const reply = await desktop.offline.queue.attachMeetingVideo({ clientStagingId, screenSessionId, startsAtSec })
  if (reply.ok) {
    updateMeetingVideoLink(meetingSessionId, { localAttach: 'attached' })
    void queryClient.invalidateQueries({ queryKey: queryKeys.allLocalMedia })
    void queryClient.invalidateQueries({ queryKey: queryKeys.localScreenshots(clientStagingId) })
  } else if (['BUSY', 'WRITE_FAILED', 'NO_USER'].includes(reply.code)) {
    tryAgainLater()
  } else if (!['IN_CLOUD', 'NOT_FOUND'].includes(reply.code) || !(await followToCloud(link, clientStagingId))) {
    console.warn('[MeetingVideo] the video of meeting', meetingSessionId, 'stays apart:', reply.code, reply.error)
    updateMeetingVideoLink(meetingSessionId, { localAttach: 'skipped', error: reply.error })
  }
}

/** The recording may have gone to the cloud before its video was ready. One that was sent whole gets the video there. */
async function followToCloud(link: MeetingVideoLink, clientStagingId: StagingId): Promise<boolean> {
  if (link.state !== 'ready') return false
  const { transcriptId } = await desktop.transcript.resolveTranscriptId(transcriptIdOf(clientStagingId))
  if (!transcriptId) return false
  const { syncScope, mediaId } = await getTranscript(transcriptId)
  if (syncScope !== 'everything') return false
  updateMeetingVideoLink(link.meetingSessionId, { engine: 'cloud', transcriptId, mediaId })
  await sendToMeeting(link, mediaId)
  return true
}

/** As a rule the recording is still being finished, and its end is a change. */
function tryAgainLater(): void {
  if (stopWaiting) return
  const tryAgain = () => {
    stopWaiting?.()
    stopWaiting = null
    void runMeetingVideoAttach()
  }
  const timer = setTimeout(tryAgain, RETRY_LATER_MS)
  const unsubscribe = desktop.offline.queue.onRecordingsChanged(tryAgain)
  stopWaiting = () => {
    clearTimeout(timer)
    unsubscribe()
  }
}
