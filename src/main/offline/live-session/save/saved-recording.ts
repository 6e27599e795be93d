import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import type { EnrichedRecording } from '@main/offline/enrich/recording'
import { changeStagingFile } from '@main/offline/recordings/staging-file'
import { AppError } from '@shared/errors'
import type { StagingTranscript, TranscriptSegment } from '@shared/recordings/transcript'
import { UNKNOWN_SPEAKER } from '@shared/speakers/labels'
import type { Seconds } from '@shared/time/durations'
import type { LiveLine } from '../final-pass/corrections'

/** A live recording that has just entered the library, as the steps after the save know it. */
export interface SavedRecording extends EnrichedRecording {
  /** As they were shown live. */
  segments: TranscriptSegment[]
  /** The same lines, with what was heard where the person has corrected them. */
  liveLines: LiveLine[]
  durationSeconds: Seconds
  language: string
  sttModelId: string
  title: string | null
  attendees: string[]
  /** A second name for the WAV backup, which the page may delete meanwhile. Null when there was none. */
  wavPath: string | null
  /** Set when an earlier run has finished the final pass. */
  isChecked?: boolean
  /** Aborted when the recording is deleted, and with `PAUSED` when it goes on later. */
  signal: AbortSignal
}

/** At a quit, at a sign-out and in the Trash. What is not finished stays as it is, to go on there. */
export const PAUSED = new AppError('PAUSED', 'The recording is finished later')

export function readRowState(db: Db, { userId, clientStagingId }: EnrichedRecording): string {
  return getSyncRowByStagingId(db, userId, clientStagingId)?.state ?? 'missing'
}

/** Once its row has left `enriching`, the sync may be reading the file. Returns whether the change was written. */
export async function changeWhileEnriching(
  db: Db,
  recording: EnrichedRecording,
  change: (file: StagingTranscript) => Partial<StagingTranscript>,
): Promise<boolean> {
  const isOurs = () => readRowState(db, recording) === 'enriching'
  if (!isOurs()) return false
  const changed = await changeStagingFile(recording.stagingJsonPath, recording.clientStagingId, (file) =>
    isOurs() ? { ...file, ...change(file) } : null,
  )
  return changed !== null
}

export function withSpeakerLabel<Line extends { speaker?: string | null }>(line: Line): Line & { speaker: string } {
  return { ...line, speaker: line.speaker || UNKNOWN_SPEAKER }
}
