/** What the callers of the queue, and its worker, give and get. */
import type { GenerationProgress, OfflineQueueSourcePanel, QueueJobResult } from '@bridge/namespaces/offline/hub'
import type { UserId } from '@shared/ids'

export interface JobRequest {
  userId: UserId
  audioPath: string
  /** The worker's options, which are stored as JSON. */
  opts?: object
  sourcePanel: OfflineQueueSourcePanel
  displayName?: string | null
}

export interface RunningJob extends Required<JobRequest> {
  jobId: string
  abortSignal: AbortSignal
  emitProgress(percent: number, stage: string, enrich?: GenerationProgress): void
}

/** The message of its rejection is shown to the person. */
export type QueueWorker = (job: RunningJob) => Promise<QueueJobResult | undefined>

/** A test from the settings shows its words and keeps no recording. */
export function isTestPanel(panel: OfflineQueueSourcePanel): boolean {
  return panel.startsWith('offline-tab-')
}
