/** What becomes of a cloud recording once its capture has ended. */

import { desktop, logFailure } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { markSaveFinished, markSaveRunning } from '@renderer/lib/recording/save-heartbeat'
import { markBackupPendingDeletion } from '@renderer/lib/recovery/backups/changes'
import { markSessionStoredOnServer } from '@renderer/lib/recovery/stored-on-server'
import { followTranscription } from '@renderer/lib/upload/follow-transcription'
import { saveLiveRecording } from '@renderer/lib/upload/live-upload'
import type { FinalizeResult } from '@shared/cloud/finalize'
import type { CloudLiveSegment } from '@shared/recordings/live-segment'
import { MINUTE, type Milliseconds, type Seconds } from '@shared/time/durations'
import { cloudRecordingWords } from './words'

export interface FinishedRecording {
  sessionId: string
  name: string
  /** Null when no sound was recorded. */
  blob: Blob | null
  segments: CloudLiveSegment[]
  duration: Seconds
  /** Since the epoch. */
  endedAt: Milliseconds
  /** Null when the browser's store did not take the sound. */
  backupId: string | null
}

/** "Recording 2026-03-09 14.05" in local time, which is also a valid file name. */
export function nameRecording(startedAt: Date): string {
  const local = new Date(startedAt.getTime() - startedAt.getTimezoneOffset() * MINUTE).toISOString()
  const date = local.slice(0, 16).replace('T', ' ').replace(':', '.')
  return getT(cloudRecordingWords).t('liveRecordingName', { date })
}

/** Uploads and finalizes. The copies on this computer are given up only after the cloud has named both ids. */
export async function saveToCloud(recording: FinishedRecording & { blob: Blob }): Promise<FinalizeResult> {
  const { sessionId, name, blob, segments, duration, endedAt, backupId } = recording
  const filename = `${name}.${blob.type === 'audio/wav' ? 'wav' : 'webm'}`
  markSaveRunning(sessionId, [], name)
  const ids = await saveLiveRecording(sessionId, blob, segments, duration, filename, endedAt).catch(
    (error: unknown) => {
      markSaveFinished(sessionId, 'failed')
      throw error
    },
  )

  markSaveFinished(sessionId)
  markSessionStoredOnServer(sessionId)
  const logKept = logFailure('[Recording] could not give up a backup of the saved recording:')
  if (backupId) await markBackupPendingDeletion(backupId, ids.transcriptId, ids.mediaId).catch(logKept)
  await desktop.audio.cleanupCompletedWav(sessionId).catch(logKept)
  void followTranscription(ids.mediaId, name)
  return ids
}
