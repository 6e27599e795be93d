import { createLogger } from '@node/log'
import { readWavLayout, wavDuration } from '@node/speech/wav-file'
import type { TranscriptCheck, TranscriptSegment } from '@shared/recordings/transcript'
import { UNKNOWN_SPEAKER } from '@shared/speakers/labels'
import { restoreCorrections } from '../final-pass/corrections'
import { type FinalPassNeeds, runLiveFinalTranscript } from '../final-pass/final-transcript-runner'
import { changeWhileEnriching, type SavedRecording, withSpeakerLabel } from './saved-recording'

const log = createLogger('persistLiveLocalRecording')

/** With more than this left as it was heard live, the reader offers to transcribe the recording again. */
const MAX_UNCHECKED_SHARE = 0.2

/** Each write makes an open reader load the whole transcript again. */
const STORED_PERCENT_STEP = 10

/** Runs the final pass and stores its lines. Returns the lines that the recording has afterwards. */
export async function checkTranscript(
  needs: FinalPassNeeds,
  recording: SavedRecording,
  wavPath: string,
): Promise<TranscriptSegment[]> {
  const { db } = needs
  const { title: subject, clientStagingId } = recording
  let stored: TranscriptCheck | undefined
  let checked: TranscriptSegment[] | undefined
  let isUnchecked: true | undefined = true
  try {
    const durationSec = Math.max(recording.durationSeconds, wavDuration(await readWavLayout(wavPath)))
    const result = await runLiveFinalTranscript(needs, {
      ...recording,
      wavPath,
      durationSec,
      liveSttModelId: recording.sttModelId,
      subject,
      followedBy: [
        { task: 'speakers', subject },
        { task: 'summary', subject },
      ],
      onState(transcriptCheck) {
        if (stored && !isWorthStoring(transcriptCheck, stored)) return
        stored = transcriptCheck
        return changeWhileEnriching(db, recording, () => ({ transcriptCheck }))
      },
    })
    if (result?.failed) log.warn(`the check of ${clientStagingId} failed, so its live text stays: ${result.failed}`)
    else if (result) log.info(`checked ${clientStagingId}: mode=${result.mode} changed=${result.changed}`)
    if (result && result.uncheckedSec <= durationSec * MAX_UNCHECKED_SHARE) isUnchecked = undefined
    // The pass times each sentence, while a live line may run for 20 s and hold two people.
    const isBetter = result && !result.failed && (result.changed || !recording.segments.some(hasSpeaker))
    if (isBetter) checked = restoreCorrections(result.segments, recording.liveLines).map(withSpeakerLabel)
  } finally {
    await changeWhileEnriching(db, recording, (file) => ({
      segments: checked ?? file.segments,
      transcriptCheck: undefined,
      isUnchecked,
    }))
  }
  return checked ?? recording.segments
}

function hasSpeaker({ speaker }: TranscriptSegment): boolean {
  return speaker !== undefined && speaker !== UNKNOWN_SPEAKER
}

function isWorthStoring(next: TranscriptCheck, stored: TranscriptCheck): boolean {
  return next.state !== stored.state || (next.percent ?? 0) - (stored.percent ?? 0) >= STORED_PERCENT_STEP
}
