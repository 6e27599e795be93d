/** A job in the queue of the language model on this computer. */
import type { StagingId, UserId } from '../ids'
import type { AnswerCheck } from '../summary/check'
import type { Seconds } from '../time/durations'

/** The owner of work that no signed-in user asked for. */
export const GLOBAL_USER = 'global'

export type LlmJobOwner = UserId | typeof GLOBAL_USER

/** Who asked: `transcript-chat`, `auto-enrich`, `local-chapters`, `qwen3-translation`, `settings-test-llm` … */
export type LlmJobSource = string

export type LlmJobState = 'pending' | 'in_flight' | 'complete' | 'failed' | 'cancelled'

export interface LlmJobPayload {
  llmModelId: string
  op: 'complete' | 'enhance' | 'ask' | 'refine'
  /** For `enhance`: the whole prompt, with `transcript` in it. */
  prompt?: string
  system?: string
  transcript?: string
  question?: string
  temperature?: number
  topK?: number
  maxTokens?: number
  thoughtTokens?: number
  /** Default: `question`. A `background` job runs on whichever model is in memory. */
  priority?: 'summary' | 'question' | 'background'
  /** For `enhance` and `ask`. Default: the language of the transcript. */
  outputLanguage?: string
  /** For the list of local work: the kind of work, its title, and the run of several jobs that it belongs to. */
  task?: string
  subject?: string
  progressGroup?: string
  /** The job's row is deleted with this recording. */
  clientStagingId?: StagingId
  /** An answer that fails the check is generated once more. */
  check?: AnswerCheck
  /** A transcript that is too long gets the prompt, and the check, for each of its parts. The answers are joined. */
  eachPart?: boolean
  besideWriteUp?: boolean
  transcriptLineStarts?: Seconds[]
}

export interface LlmContextUsage {
  promptTokens: number
  contextTokens: number
  droppedTokens: number
  truncated: boolean
  backend?: string
  gpuLayers?: number
  totalLayers?: number
}

export interface LlmQueueJobView {
  jobId: string
  userId: LlmJobOwner
  source: LlmJobSource
  state: LlmJobState
  payload: LlmJobPayload
  resultText: string | null
  errorText: string | null
  attemptCount: number
  elapsedMs: number | null
  createdAt: number
  updatedAt: number
  contextUsage: LlmContextUsage | null
  /** 0 while it runs, null once it has ended. */
  position: number | null
}
