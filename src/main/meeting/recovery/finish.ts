import type { FinishRecoverResult } from '@bridge/namespaces/meeting'
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { getTranscribeJob } from '@main/database/local/transcribe-queue'
import { getMeetingNotes, saveMeetingNotes } from '@main/database/meetings/meeting-notes'
import { updateMeetingSession } from '@main/database/meetings/meeting-sessions'
import { type Db, transaction } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { changeStagingFile } from '@main/offline/recordings/staging-file'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { isNonEmptyText } from '@shared/json'
import { localStagingIdOf } from '@shared/recordings/ids'
import { NO_USER, refusal } from '@shared/results'
import { readRecoverMeetingContext, recordingSessionIdFromWavPath } from './find-meeting'
import { withLiveNames } from './live-names'
import { readMeetingLiveState } from './live-state'
import { type BackedUpTurn, discardTurnsBackup, readLiveTurnsBackup } from './turns-backup'

const log = createLogger('recover-meeting')

/** Gives the recording that a job made of an orphaned WAV its meeting's title, names and notes. Safe to repeat. */
export async function finishRecoveredMeeting(
  db: Db,
  userId: UserId | null,
  folder: string,
  jobId: unknown,
): Promise<FinishRecoverResult> {
  if (!userId) return NO_USER
  if (!isNonEmptyText(jobId)) return refusal('INVALID_INPUT', 'jobId is required')
  const job = getTranscribeJob(db, userId, jobId)
  if (!job) return refusal('NOT_FOUND', `No job ${jobId}`)
  const row =
    job.status === 'completed' && job.client_staging_id && getSyncRowByStagingId(db, userId, job.client_staging_id)
  if (!row) return refusal('NOT_READY', `Job ${jobId} has not made a recording`)

  const recovered = {
    ok: true,
    clientStagingId: row.client_staging_id,
    hasAudio: row.staging_audio_path !== null,
  } as const
  const meeting = readRecoverMeetingContext(db, folder, userId, recordingSessionIdFromWavPath(job.audio_path))
  if (!meeting) return { ...recovered, meetingSessionId: null, screenSessionId: null, namesApplied: 0 }

  const { meetingSessionId } = meeting
  const screenSessionId = readMeetingLiveState(folder, meetingSessionId, userId)?.screenSessionId ?? null
  const names = await carryTitleAndNames(row, meeting, readLiveTurnsBackup(folder, meetingSessionId))
  linkMeetingAndCopyNotes(db, meetingSessionId, row)
  if (!names.namesError) discardTurnsBackup(folder, meetingSessionId)
  emitLocalRecordingsChanged()
  return { ...recovered, meetingSessionId, screenSessionId, ...names }
}

async function carryTitleAndNames(
  row: OfflineSyncRow,
  meeting: { title: string | null; speakerNames: Record<string, string> },
  turns: BackedUpTurn[],
): Promise<{ namesApplied: number; namesError?: string }> {
  let namesApplied = 0
  try {
    await changeStagingFile(row.staging_json_path, row.client_staging_id, (stored) => {
      const named = withLiveNames(stored, turns, meeting.speakerNames)
      namesApplied = named.namesApplied
      return { ...named.file, title: stored.title ?? meeting.title ?? undefined }
    })
    return { namesApplied }
  } catch (error) {
    log.warn(`the live names were not carried to ${row.client_staging_id}:`, errorMessage(error))
    return { namesApplied: 0, namesError: errorMessage(error) }
  }
}

/** The reader looks for notes under the recording's own key. Notes that were typed there meanwhile stay. */
function linkMeetingAndCopyNotes(db: Db, meetingId: string, row: OfflineSyncRow): void {
  const key = localStagingIdOf(row.client_staging_id)
  transaction(db, () => {
    updateMeetingSession(db, meetingId, { status: 'completed', transcript_id: key, duration_sec: row.duration_seconds })
    const notes = getMeetingNotes(db, meetingId)
    if (!notes?.raw_content.trim() || getMeetingNotes(db, key)?.raw_content.trim()) return
    saveMeetingNotes(db, key, { rawContent: notes.raw_content, lineTimesJson: notes.line_times_json })
  })
}
