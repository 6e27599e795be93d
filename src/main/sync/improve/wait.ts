import { CloudError } from '@main/cloud/client'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { delay } from '@shared/time/delay'
import { HOUR, MINUTE, type Milliseconds, toMilliseconds } from '@shared/time/durations'
import type { ImprovableRecording } from './recording'
import { readCopy } from './requests'
import { ImproveStop } from './stop'

/** The clocks of this computer and of the service may differ. */
const CLOCK_TOLERANCE_MS = 5 * MINUTE

/** One that the cloud has taken. */
export interface CloudRun {
  transcriptId: string
  requestedAt: number
}

export interface Patience {
  signal: AbortSignal
  pollMs: Milliseconds
}

/** Resolves with the new transcript. */
export async function waitForCloud(
  recording: ImprovableRecording,
  { transcriptId, requestedAt }: CloudRun,
  { signal, pollMs }: Patience,
): Promise<TranscriptDetail> {
  // Counted from here: while the application was closed, the service on this computer was too.
  const deadline = performance.now() + HOUR + 4 * toMilliseconds(recording.durationSec)
  for (;;) {
    await delay(pollMs, signal)
    signal.throwIfAborted()
    const transcript = await readCopy(recording, transcriptId, signal).catch((error: unknown) => {
      // At a sign-in the token comes after the user, whose leaving ends this run through its signal.
      if (signal.aborted) throw error
      if (error instanceof CloudError && error.status === 404) {
        throw new ImproveStop('NOT_FOUND', 'The cloud copy was deleted')
      }
      return null
    })
    const run = transcript?.qualityCheck?.retranscribe
    const isThisRun = run && !(Date.parse(run.requestedAt) < requestedAt - CLOCK_TOLERANCE_MS)
    if (transcript && isThisRun) {
      if (run.status === 'completed') return transcript
      if (run.status === 'failed' || transcript.mediaStatus === 'failed') {
        throw new ImproveStop('CLOUD_FAILED', 'The cloud could not transcribe the recording')
      }
    }
    if (performance.now() > deadline) {
      const sentence = 'The cloud is taking longer than expected; the cloud copy updates when it finishes'
      throw new ImproveStop('TIMED_OUT', sentence)
    }
  }
}
