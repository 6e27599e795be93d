import type { LocalRecordingDetail, OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import type { LocalTranscriptUpload } from '@shared/cloud/local-recordings'
import { nameFromFile } from '@shared/recordings/file-name'
import { reconstructTranscriptFromSegments } from '@shared/summary/transcript-text'
import { isUncut } from '../recordings/transcript-upload'

/** The words alone, in the form in which this computer keeps them. */
export function toLocalTranscript(row: OfflineSyncRow, recording: LocalRecordingDetail): LocalTranscriptUpload {
  const { segments, words, durationSeconds, title, summaryMarkdown } = recording
  return {
    clientStagingId: row.client_staging_id,
    sentBy: row.id,
    transcriptText: reconstructTranscriptFromSegments(segments),
    segmentsJson: JSON.stringify(segments),
    wordsJson: words && JSON.stringify(words),
    durationSeconds: durationSeconds ?? row.duration_seconds ?? 0,
    language: row.language,
    processingOrigin: 'local-desktop',
    syncScope: 'synced',
    sourceFilename: title?.trim() || nameFromFile(row.source_filename),
    summaryMarkdown,
    hasUncutSummary: isUncut(recording, recording.aiSummary),
  }
}
