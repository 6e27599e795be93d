/*
 * Decides whether a failed job can still end with a transcript. The live lines kept in the job's
 * options are given the shape of a normal result, and the swap is written to the log and left as a
 * breadcrumb, so that it can be told from a full transcription.
 */
import type { TranscriptionResult } from '@bridge/namespaces/offline/transcribe'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { createLogger } from '@node/log'
import { errorMessage, isCancelled } from '@shared/errors'
import { sanitizeLiveTranscriptFallback } from '@shared/recordings/live-fallback'
import { UNKNOWN_SPEAKER } from '@shared/speakers/labels'
import type { RunningJob } from '../queue/job'
import type { JobOptions } from './options'

const log = createLogger('hub-transcribe')

/** When the full transcription of a screen recording fails, returns its live preview. Otherwise throws `error` again. */
export function keepLivePreview(job: RunningJob, options: JobOptions, error: unknown): TranscriptionResult {
  const reason = errorMessage(error)
  // The signal is asked as well as the error, so that a cancelled job gets no transcript even when
  // it fails with some other error.
  const mayFallBack = job.sourcePanel === 'screen-recording' && !job.abortSignal.aborted && !isCancelled(error)
  const preview = mayFallBack && sanitizeLiveTranscriptFallback({ segments: options.liveTranscript })
  // `preview` is also false when falling back is not allowed, so both cases pass on the original
  // error unchanged.
  if (!preview) throw error
  reportLiveTranscriptFallback(job.jobId, reason, preview.segments.length)
  return {
    jobId: job.jobId,
    language: options.language || 'auto',
    duration_seconds: preview.durationSeconds,
    segments: preview.segments.map((segment) => ({ ...segment, speaker: UNKNOWN_SPEAKER, words: [] })),
  }
}

function reportLiveTranscriptFallback(jobId: string, reason: string, lines: number): void {
  log.warn(
    `job ${jobId}: the full transcription failed (${reason}); keeping the live preview's ${lines} lines as the transcript`,
  )
  const data = { surface: 'screen-recording', jobId, reason, lines }
  addBreadcrumb({
    category: 'offline_transcribe',
    message: 'local_transcribe_kept_live_preview_text',
    level: 'warning',
    data,
  })
}
