import type { QueueJobResult } from '@bridge/namespaces/offline/hub'
import { fileTest } from '@bridge/schemas/transcription-jobs'
import { withTemporaryFolder } from '@main/files/temporary'
import { BEAM } from '@main/offline/transcribe/whisper/decode-tuning'
import type { TranscriptSegment } from '@shared/recordings/transcript'
import { UNKNOWN_SPEAKER } from '@shared/speakers/labels'
import { isTestPanel, type QueueWorker, type RunningJob } from '../queue/job'
import { runHubJob } from './hub-job'
import type { WorkerNeeds } from './needs'

/** A test should not take as long as the hour that somebody picks for it. */
const TESTED_SECONDS_OF_FILE = 30

export function makeQueueWorker(needs: WorkerNeeds): QueueWorker {
  return async (job) => {
    const startedAt = performance.now()
    const result = await (isTestPanel(job.sourcePanel) ? runTestJob(needs, job) : runHubJob(needs, job))
    return { ...result, elapsedMs: Math.round(performance.now() - startedAt) }
  }
}

async function runTestJob({ transcriber }: WorkerNeeds, job: RunningJob): Promise<QueueJobResult> {
  const { fastMode, ...models } = fileTest.parse(job.opts)
  const maxDurationSeconds = job.sourcePanel === 'offline-tab-file' ? TESTED_SECONDS_OF_FILE : undefined
  const { result } = await withTemporaryFolder((folder) =>
    transcriber.transcribe({
      ...models,
      audioPath: job.audioPath,
      language: job.sourcePanel === 'offline-tab-test' ? 'en' : null,
      beamSize: fastMode === undefined ? undefined : BEAM[fastMode ? 'fast' : 'quality'],
      maxDurationSeconds,
      folder,
      signal: job.abortSignal,
      onProgress: ({ percent, stage }) => job.emitProgress(percent, stage),
    }),
  )
  const isCut = result.duration_seconds === maxDurationSeconds
  return { resultText: formatResultText(result.segments), truncatedAtSeconds: isCut ? maxDurationSeconds : undefined }
}

function formatResultText(segments: TranscriptSegment[]): string {
  return segments
    .map(({ speaker, text }) => (speaker && speaker !== UNKNOWN_SPEAKER ? `${speaker}: ${text}` : text))
    .join('\n')
}
