import type { Db } from '@main/database/statements'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { getOwnFolder } from '@main/files/own-folders'
import type { LocalWorkTracker } from '@main/offline/jobs/local-work/tracker'
import { diarizeMsPerAudioMinute } from '@main/offline/speakers/pace'
import { attributeSpeakersPostHoc } from '@main/offline/speakers/post-hoc'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { TranscriptSegment } from '@shared/recordings/transcript'
import { carryLiveSpeakerNames } from '@shared/speakers/carry-names'
import { readSpeakerNames } from '@shared/speakers/names'
import { speakersEstimateMs, speakersWorkId } from '@shared/speakers/progress'
import { changeWhileEnriching, readRowState, type SavedRecording } from './saved-recording'

const log = createLogger('persistLiveLocalRecording')

/** Returns `segments` themselves when no speakers were found. */
export async function findSpeakers(
  { db, tracker }: { db: Db; tracker: LocalWorkTracker },
  recording: SavedRecording,
  segments: TranscriptSegment[],
): Promise<TranscriptSegment[]> {
  const { userId, clientStagingId, title: subject, attendees } = recording
  const id = speakersWorkId(clientStagingId)
  const endWork = tracker.beginLocalWork({
    id,
    userId,
    clientStagingId,
    task: 'speakers',
    subject,
    estimateMs: speakersEstimateMs(recording.durationSeconds, diarizeMsPerAudioMinute()),
    followedBy: [{ task: 'summary', subject }],
  })
  try {
    return await attributeSpeakersPostHoc(clientStagingId, segments, {
      db,
      recordingsDir: getOwnFolder('recordings'),
      wavPathOverride: recording.wavPath ?? undefined,
      // The person who records need not be on the list.
      maxSpeakers: attendees.length > 0 ? attendees.length + 1 : null,
      signal: recording.signal,
      onProgress: ({ done, total }) => done > 0 && tracker.updateLocalWork(id, { percent: (100 * done) / total }),
    })
  } finally {
    endWork()
  }
}

export async function storeSpeakers(db: Db, recording: SavedRecording, segments: TranscriptSegment[]): Promise<void> {
  const isWritten = await changeWhileEnriching(db, recording, ({ speakerNames }) => ({
    segments,
    speakersPending: false,
    speakerNames: readSpeakerNames(carryLiveSpeakerNames(recording.segments, segments, readSpeakerNames(speakerNames))),
  }))
  if (isWritten) return log.info(`found the speakers of ${recording.clientStagingId}`)
  addBreadcrumb({
    category: 'offline_diarization',
    message: 'post_hoc_diarize_rewrite_skipped_row_not_enriching',
    data: { sessionId: recording.clientStagingId, state: readRowState(db, recording) },
  })
}

export async function clearSpeakersPending(db: Db, recording: SavedRecording): Promise<void> {
  await changeWhileEnriching(db, recording, () => ({ speakersPending: false })).catch((error: unknown) => {
    log.warn(`could not clear speakersPending for ${recording.clientStagingId}: ${errorMessage(error)}`)
  })
}
