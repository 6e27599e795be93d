import type { StagingId } from '../ids'
import type { Seconds } from '../time/durations'

/** Times count from the start of the recording. */
export interface TranscriptWord {
  text: string
  start: Seconds
  end: Seconds
  speaker?: string
  /** Set on a word whose speaker was changed by hand. */
  originalSpeaker?: string
}

export interface TranscriptSegment extends Omit<TranscriptWord, 'originalSpeaker'> {
  words?: TranscriptWord[]
  speakerOverride?: string
  speakerOverrideLabel?: string
}

/** The file that holds the words of a recording made on this computer. */
export interface StagingTranscript {
  clientStagingId: StagingId
  segments: TranscriptSegment[]
  durationSeconds?: Seconds
  language?: string
  translatedTo?: string
  sttModelId?: string
  surface?: string
  sourceUrl?: string
  sourceFilename?: string
  title?: string
  attendees?: string[]
  text?: string
  words?: TranscriptWord[]
  originalSegments?: TranscriptSegment[]
  originalText?: string
  translatedSegments?: TranscriptSegment[]
  translatedText?: string
  speakerNames?: Record<string, string>
  speakersPending?: boolean
  aiSummary?: { content: string; model: string; generated_at: string }
  trashedAt?: number
}
