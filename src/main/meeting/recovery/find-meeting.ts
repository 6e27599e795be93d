/** Ties a WAV backup to the meeting in which it was recorded. */
import { win32 } from 'node:path'
import type { MeetingRow, RecoverMeetingContext } from '@bridge/namespaces/meeting'
import { findTranscribeJobOfRecording } from '@main/database/local/transcribe-queue'
import { findMeetingSession, isMeetingOfAnotherUser } from '@main/database/meetings/meeting-sessions'
import type { Db } from '@main/database/statements'
import { parseList } from '@main/database/stored-json'
import { findWavWithSound, parseWavPath } from '@main/recording/wav/files'
import { createLogger } from '@node/log'
import { readWavLayout, wavDuration } from '@node/speech/wav-file'
import type { StagingId, UserId } from '@shared/ids'
import { textsOf } from '@shared/json'
import { dateOfRecording } from '@shared/recordings/source'
import type { Milliseconds, Seconds } from '@shared/time/durations'
import { isSessionId } from './files'
import { readMeetingLiveState } from './live-state'

const log = createLogger('recover-meeting')

const PLACEHOLDER_TITLES = ['', 'Untitled Meeting']

export function recordingSessionIdFromWavPath(path: string): string | null {
  return parseWavName(path)?.sessionId ?? null
}

export function findMeetingForRecordingSession(db: Db, sessionId: string | null): MeetingRow | null {
  try {
    return sessionId ? findMeetingSession(db, sessionId) : null
  } catch (error) {
    log.warn('meeting lookup failed:', error)
    return null
  }
}

/** Another user's meeting counts as missing. */
export function readRecoverMeetingContext(
  db: Db,
  folder: string,
  userId: UserId | null,
  sessionId: string | null,
): RecoverMeetingContext | null {
  if (!userId || !isSessionId(sessionId)) return null
  const meeting = findMeetingForRecordingSession(db, sessionId)
  if (!meeting || isMeetingOfAnotherUser(db, userId, meeting.id)) return null
  const live = readMeetingLiveState(folder, meeting.id, userId)
  return {
    meetingSessionId: meeting.id,
    title: live?.title ?? (PLACEHOLDER_TITLES.includes(meeting.title) ? null : meeting.title),
    attendees: textsOf(parseList(meeting.attendees)),
    speakerNames: live?.speakerNames ?? {},
    autoNamedSpeakerLabels: live?.autoNamedSpeakerLabels ?? {},
  }
}

/** For the date of its recording. One that a crash has cut off is as long as its sound. */
export function endOfMeeting({ started_at, ended_at }: MeetingRow, duration: Seconds): Milliseconds {
  return dateOfRecording(started_at, ended_at ?? Number.POSITIVE_INFINITY, duration)
}

/** For a save that had to wait. Null for another user's meeting, and for one without an end or sound. */
export async function findMeetingEnd(
  db: Db,
  folder: string,
  userId: UserId | null,
  id: string,
): Promise<Milliseconds | null> {
  const meeting = findMeetingSession(db, id)
  if (!userId || !meeting || isMeetingOfAnotherUser(db, userId, meeting.id)) return null
  if (meeting.ended_at) return meeting.ended_at
  const wav = findWavWithSound(folder, meeting.recording_session_id ?? '', 'active')
  return wav ? endOfMeeting(meeting, wavDuration(await readWavLayout(wav))) : null
}

/** For lining a video up with the sound of a recording. */
export function readRecordingAudioTiming(db: Db, userId: UserId | null, stagingId: StagingId) {
  if (!userId || !stagingId) return null
  const wav = findSourceWav(db, userId, stagingId)
  const startedAt = findMeetingForRecordingSession(db, wav?.sessionId ?? stagingId)?.started_at ?? 0
  return { audioStartedAtMs: startedAt > 0 ? startedAt : null, audioCutByCrash: wav?.state === 'active' }
}

function findSourceWav(db: Db, userId: UserId, stagingId: StagingId) {
  try {
    return parseWavName(findTranscribeJobOfRecording(db, userId, stagingId)?.audio_path ?? '')
  } catch (error) {
    log.warn('job lookup for the audio start failed:', error)
    return null
  }
}

/** The Windows rules take both kinds of slash. */
function parseWavName(path: string) {
  return parseWavPath(win32.basename(path))
}
