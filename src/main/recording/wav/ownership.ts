/** Whose recording a WAV backup is. The sound matters more than this bookkeeping, which therefore never fails a write. */
import { getDatabase } from '@main/database/connection'
import { linkRecordingSessionToLiveMeeting } from '@main/database/meetings/meeting-sessions'
import { deleteWavOwner, isWavOfAnotherUser, setWavOwner } from '@main/database/meetings/wav-owners'
import { getCurrentUserId } from '@main/session'
import { createLogger } from '@node/log'
import { getRecordingState } from '../state'
import { existingWavsOf } from './files'

const log = createLogger('Recording')

/** The link tells recovery whether the meeting may go to the cloud. */
export function recordOwnerAndMeeting(sessionId: string): void {
  const userId = getCurrentUserId()
  const { kind, meetingSessionId } = getRecordingState()
  try {
    if (userId) setWavOwner(getDatabase(), userId, sessionId)
    if (kind === 'meeting' && meetingSessionId) {
      linkRecordingSessionToLiveMeeting(getDatabase(), meetingSessionId, sessionId)
    }
  } catch (error) {
    log.warn('main: could not link the WAV to its meeting row:', error)
  }
}

/** A backup whose owner is not known belongs to whoever is signed in. */
export function isOwnBackup(sessionId: string): boolean {
  return !isWavOfAnotherUser(getDatabase(), getCurrentUserId(), sessionId)
}

export function forgetOwnerIfDeleted(folder: string, sessionId: string): void {
  try {
    if (existingWavsOf(folder, sessionId).length === 0) deleteWavOwner(getDatabase(), sessionId)
  } catch (error) {
    log.warn('main: could not forget the owner of a deleted WAV:', error)
  }
}
