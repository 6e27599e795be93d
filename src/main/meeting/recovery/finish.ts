import { existsSync } from 'node:fs'
import { stat } from 'node:fs/promises'
import type { FinishRecoverResult, RecoverMeetingContext } from '@bridge/namespaces/meeting'
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { getDatabase } from '@main/database/connection'
import { findSyncedTranscriptIdForStagingId } from '@main/database/local/audio-paths'
import { addLocalCollectionMembers } from '@main/database/local/collection-members'
import { getTranscribeJob, type TranscribeJobRow } from '@main/database/local/transcribe-queue'
import { getMeetingNotes, saveMeetingNotes } from '@main/database/meetings/meeting-notes'
import { getMeetingSession, updateMeetingSession } from '@main/database/meetings/meeting-sessions'
import { type Db, transaction } from '@main/database/statements'
import {
  backfillStagingAudioPath,
  getSyncRowByStagingId,
  setRecordingEnd,
  setSurface,
} from '@main/database/sync/pending-sync'
import { getOwnFolder } from '@main/files/own-folders'
import { withTemporaryFolder } from '@main/files/temporary'
import { keepMedia } from '@main/offline/jobs/hub/store-media'
import { restoreCorrections } from '@main/offline/live-session/final-pass/corrections'
import { findStagingMedia } from '@main/offline/recordings/audio/find-media'
import type { BusyRecordings } from '@main/offline/recordings/busy'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { fileByRules } from '@main/offline/recordings/file-by-rules'
import { changeStagingFile, getStagingPath } from '@main/offline/recordings/staging-file'
import { getDiskSpace } from '@main/recording/screen/disk-space'
import { isWavBackup, readEndOfWav } from '@main/recording/wav/files'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { StagingId, UserId } from '@shared/ids'
import { isNonEmptyText } from '@shared/json'
import { localStagingIdOf } from '@shared/recordings/ids'
import { NO_USER, refusal } from '@shared/results'
import { SECOND } from '@shared/time/durations'
import { endOfMeeting, readRecoverMeetingContext, recordingSessionIdFromWavPath } from './find-meeting'
import { withLiveNames } from './live-names'
import { readMeetingLiveState } from './live-state'
import { discardTurnsBackup, readLiveTurnsBackup } from './turns-backup'

const log = createLogger('recover-meeting')

/** For each recording as soon as it is stored. Never rejects: the page that finishes the recovery tries again. */
export async function completeRecoveredRecording(userId: UserId, jobId: string): Promise<void> {
  try {
    await carryMeetingToRecording(getDatabase(), userId, getOwnFolder('recordings'), jobId)
  } catch (error) {
    log.warn(`the meeting was not carried to the recording of job ${jobId}:`, error)
  }
}

/** Gives the recording that a job made of an orphaned WAV its kind, and its meeting's title, guests, names and notes. Safe to repeat. */
async function carryMeetingToRecording(
  db: Db,
  userId: UserId,
  folder: string,
  jobId: string,
): Promise<{ namesApplied: number; namesError?: string }> {
  const job = getTranscribeJob(db, userId, jobId)
  const row = job?.client_staging_id && getSyncRowByStagingId(db, userId, job.client_staging_id)
  if (!row) return { namesApplied: 0 }
  const meeting = readMeetingOfJob(db, folder, userId, job)
  if (!meeting && !isWavBackup(job.audio_path)) return { namesApplied: 0 }
  const surface = meeting ? 'meeting-live' : 'live-record'
  setSurface(db, userId, row.client_staging_id, surface)
  const names = await carryTitleAndNames(row, surface, meeting, folder)
  if (meeting) linkMeeting(db, folder, meeting.meetingSessionId, row)
  else setRecordingEnd(db, userId, row.client_staging_id, await readEndOfWav(job.audio_path, row.duration_seconds ?? 0))
  emitLocalRecordingsChanged()
  return names
}

/**
 * A recording that a full disk has left without its sound gets it now, if there is room. Also deletes the backups beside
 * the WAV, unless that is still needed, and tells the page whether it is.
 */
export async function finishRecoveredMeeting(
  db: Db,
  busy: BusyRecordings,
  userId: UserId | null,
  folder: string,
  jobId: unknown,
): Promise<FinishRecoverResult> {
  if (!userId) return NO_USER
  if (!isNonEmptyText(jobId)) return refusal('INVALID_INPUT', 'jobId is required')
  const job = getTranscribeJob(db, userId, jobId)
  if (!job) return refusal('NOT_FOUND', `No job ${jobId}`)
  const recording = findRecordingOfJob(db, job)
  if (!recording) return refusal('NOT_READY', `Job ${jobId} has not made a recording`)

  const { clientStagingId } = recording
  const hasAudio = recording.hasAudio || (await addMissingSound(db, busy, job, clientStagingId))
  const recovered = { ok: true, clientStagingId, hasAudio } as const
  const meeting = readMeetingOfJob(db, folder, userId, job)
  if (!meeting) return { ...recovered, meetingSessionId: null, screenSessionId: null, namesApplied: 0 }

  const { meetingSessionId } = meeting
  const screenSessionId = readMeetingLiveState(folder, meetingSessionId, userId)?.screenSessionId ?? null
  // The page asks again and again until the sound fits, and the person may have changed the recording since the first time.
  const isRepeated =
    !recording.hasAudio && getMeetingSession(db, meetingSessionId)?.transcript_id === localStagingIdOf(clientStagingId)
  const names = isRepeated ? { namesApplied: 0 } : await carryMeetingToRecording(db, userId, folder, jobId)
  if (hasAudio && !names.namesError) discardTurnsBackup(folder, meetingSessionId)
  return { ...recovered, meetingSessionId, screenSessionId, ...names }
}

function findRecordingOfJob(db: Db, { user_id: userId, status, client_staging_id: stagingId }: TranscribeJobRow) {
  if (status !== 'completed' || !stagingId) return null
  const row = getSyncRowByStagingId(db, userId, stagingId)
  if (row) {
    const hasAudio = findStagingMedia(db, row) !== null
    // Whoever has thrown away the words alone may want to recover all of it once more.
    return row.trashed_at !== null && !hasAudio ? null : { clientStagingId: stagingId, hasAudio }
  }
  // Once it is in the cloud it has no row here, but its sound stays.
  const isInCloud = findSyncedTranscriptIdForStagingId(db, userId, stagingId) !== null
  return isInCloud ? { clientStagingId: stagingId, hasAudio: existsSync(getStagingPath(stagingId, '.wav')) } : null
}

/** Never a second recording: the person may have changed the first one. In the cloud, it plays from this computer then. */
async function addMissingSound(db: Db, busy: BusyRecordings, job: TranscribeJobRow, id: StagingId): Promise<boolean> {
  try {
    const [{ freeBytes }, { size }] = await Promise.all([getDiskSpace(), stat(job.audio_path)])
    // The page asks again and again. Each time, a copy that cannot fit would take the last room from everything else.
    if (freeBytes >= 0 && freeBytes < size) return false
    const reply = await busy.whileClaimed(id, 'attach', async () => {
      const path = await withTemporaryFolder((folder) => keepMedia(id, job.audio_path, folder))
      backfillStagingAudioPath(db, job.user_id, id, path)
      emitLocalRecordingsChanged()
    })
    return !reply
  } catch (error) {
    log.warn(`${id} still has no sound:`, errorMessage(error))
    return false
  }
}

function readMeetingOfJob(db: Db, folder: string, userId: UserId, { audio_path: path }: TranscribeJobRow) {
  return readRecoverMeetingContext(db, folder, userId, recordingSessionIdFromWavPath(path))
}

async function carryTitleAndNames(
  row: OfflineSyncRow,
  surface: string,
  meeting: RecoverMeetingContext | null,
  folder: string,
): Promise<{ namesApplied: number; namesError?: string }> {
  const turns = meeting ? readLiveTurnsBackup(folder, meeting.meetingSessionId) : []
  let namesApplied = 0
  try {
    await changeStagingFile(row.staging_json_path, row.client_staging_id, (stored) => {
      const live = turns.map(({ startMs, endMs, text, recognizedText }) => {
        return { start: startMs / SECOND, end: endMs / SECOND, text, recognizedText }
      })
      // Once: the person may have changed the words since.
      const isCarried = stored.surface === surface
      const segments = isCarried ? stored.segments : restoreCorrections(stored.segments, live)
      const named = withLiveNames({ ...stored, segments }, turns, meeting?.speakerNames ?? {})
      namesApplied = named.namesApplied
      const attendees = stored.attendees?.length ? stored.attendees : meeting?.attendees
      return { ...named.file, surface, title: stored.title ?? meeting?.title ?? undefined, attendees }
    })
    return { namesApplied }
  } catch (error) {
    log.warn(`the live names were not carried to ${row.client_staging_id}:`, errorMessage(error))
    return { namesApplied: 0, namesError: errorMessage(error) }
  }
}

function linkMeeting(db: Db, folder: string, meetingId: string, row: OfflineSyncRow): void {
  const key = localStagingIdOf(row.client_staging_id)
  transaction(db, () => {
    const meeting = getMeetingSession(db, meetingId)
    // Once: the person may have taken the recording out of a collection since.
    const isNew = meeting?.transcript_id !== key
    const endedAt = meeting && endOfMeeting(meeting, row.duration_seconds ?? 0)
    if (endedAt) setRecordingEnd(db, row.user_id, row.client_staging_id, endedAt)
    updateMeetingSession(db, meetingId, { status: 'completed', transcript_id: key, duration_sec: row.duration_seconds })
    if (isNew) fileAsMeeting(db, row, readMeetingLiveState(folder, meetingId, row.user_id)?.collectionIds)
    // The reader looks for notes under the recording's own key. Notes that were typed there meanwhile stay.
    const notes = getMeetingNotes(db, meetingId)
    if (!notes?.raw_content.trim() || getMeetingNotes(db, key)?.raw_content.trim()) return
    saveMeetingNotes(db, key, { rawContent: notes.raw_content, lineTimesJson: notes.line_times_json })
  })
}

/** In the collections that were picked for the meeting, and in those of its series. Its title has filed it already. */
function fileAsMeeting(
  db: Db,
  { user_id: userId, client_staging_id: id }: OfflineSyncRow,
  picked: string[] = [],
): void {
  for (const collectionId of picked) addLocalCollectionMembers(db, userId, collectionId, [id])
  fileByRules(db, userId, id, { name: '' })
}
