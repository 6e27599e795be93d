/** The two kinds of redo, as work on a recording whose sound lies ready as a WAV. Both throw when they find nothing. */
import { getOwnFolder } from '@main/files/own-folders'
import {
  type FinalPassModel,
  type FinalPassNeeds,
  runLiveFinalTranscript,
} from '@main/offline/live-session/final-pass/final-transcript-runner'
import { diarizeMsPerAudioMinute } from '@main/offline/speakers/pace'
import { attributeSpeakersPostHoc } from '@main/offline/speakers/post-hoc'
import { mergeSegmentSpeakers } from '@node/speakers/align'
import { readWavLayout, wavDuration } from '@node/speech/wav-file'
import { AppError } from '@shared/errors'
import type { StagingId, UserId } from '@shared/ids'
import type { StagingTranscript, TranscriptSegment } from '@shared/recordings/transcript'
import { speakersEstimateMs, speakersWorkId } from '@shared/speakers/progress'
import { typedSegmentSpeakerName, withoutSpeakerOverride } from '@shared/speakers/segment-speakers'

/**
 * The WAV lies in a temporary folder that is gone once the work settles, so nothing may read it
 * after that.
 */
export interface RedoWork {
  userId: UserId
  clientStagingId: StagingId
  subject: string | null
  wavPath: string
  signal: AbortSignal
}

export async function findSpeakersAgain(
  { db, tracker }: Pick<FinalPassNeeds, 'db' | 'tracker'>,
  { userId, clientStagingId, subject, wavPath, signal }: RedoWork,
  segments: TranscriptSegment[],
  numSpeakers?: number,
): Promise<TranscriptSegment[]> {
  // `map` makes a new array, so the caller's segments stay untouched and the comparison further
  // down is with this very array.
  const lines = segments.map(withoutPickedSpeaker)
  // Progress is reported under the same id, so it reaches the entry begun here.
  const id = speakersWorkId(clientStagingId)
  const estimateMs = speakersEstimateMs(wavDuration(await readWavLayout(wavPath)), diarizeMsPerAudioMinute())
  const endWork = tracker.beginLocalWork({ id, userId, clientStagingId, task: 'speakers', subject, estimateMs })
  const attributed = await attributeSpeakersPostHoc(clientStagingId, lines, {
    db,
    recordingsDir: getOwnFolder('recordings'),
    wavPathOverride: wavPath,
    numSpeakers,
    signal,
    // Nothing is reported before the first part is done, so the estimate stands until then. With 3
    // of 12 done, the percent is 25.
    onProgress: ({ done, total }) => done > 0 && tracker.updateLocalWork(id, { percent: (100 * done) / total }),
  }).finally(endWork)
  // Comes before the check for speakers, so that a cancel is not reported as a recording without
  // any.
  signal.throwIfAborted()
  // Getting the same array back is the sign that no speakers were assigned. A copy made on the way
  // would break this test.
  if (attributed === lines) throw new AppError('NO_SPEAKERS', 'No speakers were found in this recording')
  return attributed
}

export async function transcribeAgain(
  needs: FinalPassNeeds,
  work: RedoWork,
  file: StagingTranscript,
  { model, language }: { model: FinalPassModel; language: string },
): Promise<TranscriptSegment[]> {
  const { userId, clientStagingId, subject, wavPath, signal } = work
  // The old segments and the old model go along, while `redo` carries the model chosen for this
  // run.
  const result = await runLiveFinalTranscript(needs, {
    userId,
    clientStagingId,
    subject,
    wavPath,
    signal,
    durationSec: wavDuration(await readWavLayout(wavPath)),
    language,
    liveSttModelId: file.sttModelId ?? null,
    segments: file.segments,
    followedBy: [{ task: 'speakers', subject }],
    redo: { model },
  })
  signal.throwIfAborted()
  if (!result || result.failed) throw new Error(result?.failed ?? 'No speech model is ready')
  // Only times and text are taken over, so the speakers are found afresh for the new lines.
  const lines = result.segments.map(({ start, end, text }) => ({ start, end, text }))
  // A failed search for speakers does not cost the new transcript, but a cancel must still end the
  // redo, so it is thrown again first.
  return findSpeakersAgain(needs, work, lines).catch(() => {
    signal.throwIfAborted()
    // Without speaker models, each new line gets the speaker who was heard at that time before.
    const turns = file.segments.flatMap(({ start, end, speaker }) => (speaker ? { start, end, speaker } : []))
    // If no old line had a speaker either, the new lines stay without one.
    return turns.length > 0 ? mergeSegmentSpeakers(lines, turns) : lines
  })
}

/** A speaker who was picked for a line is named by a label, and that may now mean somebody else. */
function withoutPickedSpeaker(segment: TranscriptSegment): TranscriptSegment {
  // A name that was typed stays, since it does not depend on labels.
  const line = typedSegmentSpeakerName(segment) ? segment : withoutSpeakerOverride(segment)
  // Words carry labels of their own, which would otherwise outlive the ones taken from the line.
  const words = line.words?.map(({ speaker: _, originalSpeaker: __, ...word }) => word)
  return { ...line, ...(words && { words }) }
}
