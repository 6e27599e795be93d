import type { FinalizeResult } from '@shared/cloud/finalize'
import type { SaveEventBody } from './events'
import type { SavePipelineInput } from './input'

/** What the steps of one save share. */
export interface SaveContext {
  input: SavePipelineInput
  emit(event: SaveEventBody): void
  /** Fires when the person discards the meeting. */
  signal: AbortSignal
}

export interface SavedRecording extends FinalizeResult {
  /** Only then may the backups go. */
  hasAudio: boolean
  /** The sound is the WAV backup's, even if a crash left that file unfinished. */
  isFromWav?: boolean
}
