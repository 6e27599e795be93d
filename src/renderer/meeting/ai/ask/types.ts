import type { ChatTurn } from '@shared/cloud/meeting-chat'
import type { StagingId } from '@shared/ids'

export interface AskOptions {
  /** `edit`: the question holds the notes, and the answer is their new text. */
  mode?: 'chat' | 'edit'
  signal?: AbortSignal
  /** Gets the whole answer so far. */
  onChunk?(text: string): void
  /** The model on this computer answers, which may have other work first. */
  onDevice?(): void
  /** The model runs on the processor, which takes longer. */
  onCpuRoute?(): void
  /** "What did I miss?": only the last minutes are read. */
  catchUp?: boolean
  /** The recording on this computer that the question is about. */
  clientStagingId?: StagingId
}

export interface AskAnswer {
  /** After a stop or a failure, the part that had arrived. */
  text: string
  /** `notice`: the text is the application's and not a model's. */
  outcome: 'answered' | 'notice' | 'failed' | 'stopped'
  /** A sentence for the person. */
  error?: string
  source?: 'cloud' | 'device'
  /** The one that answered. */
  model?: string
  /** How much it was given to read. */
  inputChars?: number
  /** No language model is installed: the way out lies in the settings. */
  needsModel?: boolean
}

export type AskQuestionHandler = (question: string, history: ChatTurn[], options: AskOptions) => Promise<AskAnswer>

export type AskPhase = 'during' | 'after'
