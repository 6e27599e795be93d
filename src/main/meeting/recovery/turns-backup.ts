/** The live transcript of a meeting, stored as its page sent it. */
import type { TurnsDiscarded, TurnsSaved } from '@bridge/namespaces/transcript'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import { lenientArray } from '@shared/schemas'
import * as z from 'zod'
import { deleteBackupFile, isSessionId, readBackupFile, turnsPathOf, writeBackupFile } from './files'
import { discardMeetingLiveState, INVALID_SESSION_ID } from './live-state'

const log = createLogger('Meeting')
const recoveryLog = createLogger('recover-meeting')

/**
 * A value of the wrong type counts as absent, so it does not cost the whole turn.
 */
const optionalText = z.string().optional().catch(undefined)

/**
 * The times have no fallback, unlike the other fields: a turn without a numeric start and end
 * cannot be placed and is dropped from the list.
 */
const backedUpTurn = z.object({
  text: z.string().catch(''),
  startMs: z.number(),
  endMs: z.number(),
  speaker: optionalText,
  speakerOverride: optionalText,
  recognizedText: optionalText,
  turnOrder: z.number().optional().catch(undefined),
})

export type BackedUpTurn = z.infer<typeof backedUpTurn>

export function saveTurnsBackup(folder: string, id: string, turnsJson: string): TurnsSaved {
  if (!isSessionId(id)) return { saved: false, error: INVALID_SESSION_ID }
  const path = turnsPathOf(folder, id)
  try {
    // The text is written without being parsed. Damaged JSON therefore shows up when it is read.
    writeBackupFile(path, turnsJson)
    return { saved: true, path }
  } catch (error) {
    log.error('Failed to save transcript turns:', error)
    return { saved: false }
  }
}

/** The text as it was saved. Throws when the file cannot be read. */
export function loadTurnsBackup(folder: string, id: string): string | null {
  // An invalid id gives null, and so looks the same as a meeting without a backup.
  return isSessionId(id) ? readBackupFile(turnsPathOf(folder, id)) : null
}

export function readLiveTurnsBackup(folder: string, id: string): BackedUpTurn[] {
  try {
    // A missing file is read as an empty list. JSON that is no array is caught by the schema,
    // while broken JSON and read errors go to the catch below.
    return lenientArray(backedUpTurn)
      .catch([])
      .parse(JSON.parse(loadTurnsBackup(folder, id) ?? '[]'))
  } catch (error) {
    recoveryLog.warn(`the live transcript backup of ${id} is unreadable:`, errorMessage(error))
    return []
  }
}

/** The meeting's title and names go with its transcript. */
export function discardTurnsBackup(folder: string, id: string): TurnsDiscarded {
  if (!isSessionId(id)) return { deleted: false, error: INVALID_SESSION_ID }
  // Runs first and handles its own errors, so a live state that cannot be removed does not keep
  // the transcript from being deleted. Its result is not passed on: the answer tells about the
  // turns file alone.
  discardMeetingLiveState(folder, id)
  try {
    return { deleted: deleteBackupFile(turnsPathOf(folder, id)) }
  } catch (error) {
    log.error('Failed to discard transcript turns:', error)
    return { deleted: false, error: errorMessage(error) }
  }
}
