import { desktop, logFailure } from '@renderer/lib/desktop'
import { markBackupPendingDeletion } from '@renderer/lib/recovery/backups/changes'
import { findBackupIdBySessionId } from '@renderer/lib/recovery/backups/find'
import { markSessionStoredOnServer } from '@renderer/lib/recovery/stored-on-server'
import { clearSessionTranscriptOnly, markSessionTranscriptOnly } from '@renderer/lib/recovery/transcript-only'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { copiesOf } from '@shared/recordings/copies'
import { LOG_TAG } from './log'
import type { SavedRecording } from './saved-recording'

/** Gives up the copies of a sound that the library has now. May be repeated, and never rejects. */
export async function releaseSavedSound(recoveryKey: string, recording: SavedRecording): Promise<void> {
  const { inAccount } = copiesOf({ id: recording.transcriptId })
  if (!recording.hasAudio) {
    if (inAccount) markSessionTranscriptOnly(recoveryKey)
    return console.info(`${LOG_TAG} backups kept: transcript-only save, audio was never uploaded`, recoveryKey)
  }
  await deleteWav(recoveryKey, recording).catch(logFailure(`${LOG_TAG} WAV cleanup IPC threw:`))
  if (!inAccount) return
  clearSessionTranscriptOnly(recoveryKey)
  markSessionStoredOnServer(recoveryKey)
  await retireBackupRegistryEntry(recoveryKey, recording).catch(
    logFailure(`${LOG_TAG} backup retire failed (non-fatal, entry kept):`),
  )
}

async function deleteWav(recoveryKey: string, { isFromWav }: SavedRecording): Promise<void> {
  if (isFromWav) return void (await desktop.audio.discardBySession(recoveryKey))
  const reply = await desktop.audio.cleanupCompletedWav(recoveryKey)
  if (!reply.deleted && reply.reason !== 'not_found')
    console.warn(`${LOG_TAG} WAV cleanup did not delete:`, reply.reason)
}

async function retireBackupRegistryEntry(recoveryKey: string, { transcriptId, mediaId }: SavedRecording) {
  const backupId = await findBackupIdBySessionId(recoveryKey, getCurrentUserId())
  if (backupId) await markBackupPendingDeletion(backupId, transcriptId, mediaId)
}
