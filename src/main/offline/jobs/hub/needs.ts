import type { Db } from '@main/database/statements'
import type { AutoEnrich } from '@main/offline/enrich/summary/auto-enrich'
import type { OfflineLLMQueue } from '@main/offline/llm/queue/queue'
import type { LocalRecordings } from '@main/offline/recordings/start'
import type { StagingId, UserId } from '@shared/ids'
import type { FileTranscriber } from '../service/file-transcriber'

/** As the later area for changes to transcripts takes it. */
interface LaterTranslation {
  transcriptId: string
  userId: UserId
  togglesJson: string
  targetLanguage: string
  displayName: string | null
}

/** What the queue's worker works with. */
export interface WorkerNeeds {
  db: Db
  transcriber: FileTranscriber
  recordings: LocalRecordings
  summaries: Pick<AutoEnrich, 'maybeAutoEnrich'>
  llmQueue: Pick<OfflineLLMQueue, 'enqueueAndAwait'>
  /** Names the speakers whose voices are known, before a summary is written. */
  matchVoices?(id: StagingId): Promise<unknown>
  /** For a translation that failed with the job. */
  translateLater?(translation: LaterTranslation): void
  /** Adds what is known of the job's recording from elsewhere, before a summary is written or anything is sent. */
  completeRecording(userId: UserId, jobId: string): Promise<unknown>
}
