/*
 * Replaces a recording's lines by the cloud's transcript. The segments are converted and checked
 * first, then the recording is claimed, and only under that claim is its file rewritten, with the
 * earlier content kept for an undo.
 */
import type { Db } from '@main/database/statements'
import type { BusyRecordings } from '@main/offline/recordings/busy'
import { cloudSegmentsToLocal, mergeCloudSpeakerNames } from '@main/offline/recordings/cloud-transcript'
import { replaceLines } from '@main/offline/recordings/redo-backup'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { carrySpeakerNames } from '@shared/speakers/carry-names'
import { delay } from '@shared/time/delay'
import type { ImprovableRecording } from './recording'
import { ImproveStop } from './stop'
import type { Patience } from './wait'

/** The extension of the file with what was replaced. */
export const CLOUD_UNDO = '.cloud-undo'

/** Puts what the cloud heard in the place of the words and speakers here, once nothing else changes the recording. */
export async function applyCloudTranscript(
  { db, busy }: { db: Db; busy: BusyRecordings },
  recording: ImprovableRecording,
  transcript: TranscriptDetail,
  { signal, pollMs }: Patience,
): Promise<void> {
  const { clientStagingId: id, durationSec } = recording
  const segments = cloudSegmentsToLocal(transcript.segments, durationSec)
  // Thrown before the claim and the rewrite, so an empty transcript cannot wipe the words that are
  // here.
  if (segments.length === 0) throw new ImproveStop('CLOUD_FAILED', 'The cloud heard no words')
  let release = busy.claim(id, 'redo')
  while (!release) {
    await delay(pollMs, signal)
    // Keeps a wait that was cancelled from still claiming the recording.
    signal.throwIfAborted()
    release = busy.claim(id, 'redo')
  }
  try {
    // Works on the file it is handed, not on an earlier copy, so names given during the wait are
    // carried over as well.
    const replace = (file: StagingTranscript) => {
      const carried = carrySpeakerNames(file.segments, file.speakerNames ?? {}, segments)
      const speakerNames = mergeCloudSpeakerNames(transcript.speakers, carried, segments)
      return { segments, speakerNames, speakersPending: false }
    }
    await replaceLines(db, rowOf(recording), replace, CLOUD_UNDO)
  } finally {
    // Also runs when the rewrite fails; otherwise the recording would stay claimed.
    release()
  }
}

export function rowOf({ userId, clientStagingId, stagingJsonPath }: ImprovableRecording) {
  return { user_id: userId, client_staging_id: clientStagingId, staging_json_path: stagingJsonPath }
}
