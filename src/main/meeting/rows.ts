/** The life of a meeting's row: started, paused, closed or discarded. Another account's meeting counts as missing. */
import { randomInt } from 'node:crypto'
import type { MeetingRow, MeetingStartOptions, MeetingStopReason } from '@bridge/namespaces/meeting'
import { getDatabase } from '@main/database/connection'
import { eraseDeletedRows } from '@main/database/erase'
import { forgetCloudRecording } from '@main/database/local/forget-recording'
import { dropTextsOfUnlinkedLlmJobs } from '@main/database/local/llm-queue'
import {
  createMeetingSession,
  getMeetingSession,
  isMeetingOfAnotherUser,
  listMeetingsOfTranscript,
  unlinkRecordingSession,
  updateMeetingSession,
} from '@main/database/meetings/meeting-sessions'
import { deleteMeetingWithSave } from '@main/database/meetings/save-queue'
import { type Db, transaction } from '@main/database/statements'
import { getOwnFolder } from '@main/files/own-folders'
import { deleteFilesOfCloudRecording } from '@main/offline/editing/trash/delete'
import { emitCloudRecordingDeleted } from '@main/offline/recordings/changes'
import { getRecordingOwner, getRecordingState, setRecordingState } from '@main/recording/state'
import { findWavWithSound } from '@main/recording/wav/files'
import { getCurrentUserId } from '@main/session'
import { createLogger } from '@node/log'
import { AppError } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { isLocalOnlyTranscriptId } from '@shared/recordings/ids'
import type { ShellPage } from '@shell/api'

const log = createLogger('Meeting')

type Status = MeetingRow['status']

export function startMeetingRow(db: Db, options: MeetingStartOptions = {}): MeetingRow {
  const suffix = randomInt(36 ** 6)
    .toString(36)
    .padStart(6, '0')
  return createMeetingSession(db, {
    ...options,
    id: `ms-${Date.now()}-${suffix}`,
    title: options.title || 'Untitled Meeting',
    detectionMethod: options.detectionMethod ?? 'manual',
    userId: getCurrentUserId(),
  })
}

export function stopMeeting(caller: ShellPage, id: string | undefined, outcome: string | undefined) {
  // First, so that a database error cannot leave the computer marked as recording.
  if (shouldClearRecordingStateOnStop(caller, id)) setRecordingState({ kind: 'none' })
  const reason = id ? closeRow(getDatabase(), id, outcome === 'failed' ? 'failed' : 'completed') : 'no-session-id'
  return { stopped: true, closed: reason === 'closing-open-row', reason } as const
}

/** Returns whether the row had the status `from`, and so was written. */
export function changeStatus(db: Db, id: string | undefined, from: Status, to: Status): boolean {
  if (!id || statusOf(db, id) !== from) return false
  updateMeetingSession(db, id, { status: to })
  return true
}

export function discardMeeting(db: Db, userId: UserId, id: string): void {
  if (isMeetingOfAnotherUser(db, userId, id)) throw new AppError('UNAUTHORIZED', 'Unauthorized')
  deleteMeetingWithSave(db, id)
  dropTextsOfUnlinkedLlmJobs(db, userId)
  eraseDeletedRows(db)
  log.info('Discarded session:', id)
}

/**
 * Deletes what this computer holds of a recording that was deleted from the cloud. Notes are stored under the meeting's id,
 * and after its save also under the recording's. Rejects when a file could not be deleted: call it again.
 */
export async function forgetCloudMeeting(db: Db, userId: UserId, transcriptId: string): Promise<void> {
  if (isLocalOnlyTranscriptId(transcriptId)) return
  emitCloudRecordingDeleted(userId, transcriptId)
  try {
    // First: the person may just have opened it, and what was written about it then belongs to the copy here.
    await deleteFilesOfCloudRecording(db, userId, transcriptId)
  } finally {
    const ids = [transcriptId, ...listMeetingsOfTranscript(db, transcriptId).map(({ id }) => id)]
    transaction(db, () => {
      for (const id of ids) if (!isMeetingOfAnotherUser(db, userId, id)) deleteMeetingWithSave(db, id)
      forgetCloudRecording(db, userId, transcriptId)
      dropTextsOfUnlinkedLlmJobs(db, userId)
    })
    eraseDeletedRows(db)
  }
}

function closeRow(db: Db, id: string, status: Status): MeetingStopReason {
  const present = statusOf(db, id)
  if (!present) return 'row-missing'
  if (present === 'completed' || present === 'failed') return 'already-terminal'
  updateMeetingSession(db, id, { status, ended_at: Date.now() })
  if (status === 'failed') leaveNotesWithoutSound(db, getOwnFolder('recordings'), id)
  return 'closing-open-row'
}

/** The devices of a failed meeting may never have made a sound. What was typed is then for the next one. */
export function leaveNotesWithoutSound(db: Db, folder: string, id: string): void {
  const backup = getMeetingSession(db, id)?.recording_session_id
  if (backup && !findWavWithSound(folder, backup, 'completed')) unlinkRecordingSession(db, id)
}

/** A session that ran out in mid-meeting leaves nobody signed in, and the meeting must still be closed. */
function statusOf(db: Db, id: string): Status | undefined {
  const userId = getCurrentUserId()
  return userId && isMeetingOfAnotherUser(db, userId, id) ? undefined : getMeetingSession(db, id)?.status
}

/** The end of one meeting, or the closing of a window without one, leaves every other capture alone. */
function shouldClearRecordingStateOnStop(caller: ShellPage, id: string | undefined): boolean {
  const { kind, meetingSessionId } = getRecordingState()
  if (id) return kind === 'meeting' && (!meetingSessionId || meetingSessionId === id)
  const owner = getRecordingOwner()
  return !owner || owner === caller || owner.isDestroyed()
}
