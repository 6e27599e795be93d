import type { TranscriptTrim } from '../cloud/transcripts'
import type { StagingId, UserId } from '../ids'
import type { Seconds } from '../time/durations'

/** Times count from the start of the recording. */
export interface TranscriptWord {
  text: string
  start: Seconds
  end: Seconds
  speaker?: string
  /** Set on a word whose speaker was changed by hand; null when it had none. */
  originalSpeaker?: string | null
}

export interface TranscriptSegment extends Omit<TranscriptWord, 'originalSpeaker'> {
  words?: TranscriptWord[]
  speakerOverride?: string
  speakerOverrideLabel?: string
}

export interface Chapter {
  start: Seconds
  end: Seconds
  headline: string
  summary: string
}

export interface TranscriptCheck {
  state: 'waiting' | 'checking'
  mode: 'full' | 'gaps'
  startedAt: number | null
  estimateMs: number
  percent: number | null
}

/** A segment as it was before the person's spellings were written into it. */
export interface AutoAppliedSegment {
  index: number
  text: string
  words?: TranscriptWord[]
  fixedText: string
  fixes: { from: string; to: string }[]
}

/** A picture of the screen, in a file beside the transcript. */
export interface StagingScreenshot {
  id: string
  file: string
  atSec: Seconds
  width: number
  height: number
}

/** The meeting's screen recording that was joined with the recording's sound. */
export interface StagingScreenVideo {
  screenSessionId: string
  file: string
  offsetSec: Seconds
  /** The recording's own sound, without the picture. Empty when there is none. */
  audioFile: string
  attachedAt: number
  offsetSource?: 'lengths' | 'ends' | 'noted' | 'wall-clock' | 'unknown'
}

/** The file that holds the words of a recording made on this computer. */
export interface StagingTranscript {
  clientStagingId: StagingId
  /** Tells whose it is when its row is lost. Older files have none. */
  userId?: UserId
  segments: TranscriptSegment[]
  durationSeconds?: Seconds
  language?: string
  translatedTo?: string | null
  sttModelId?: string
  surface?: string
  sourceUrl?: string | null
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
  /** Every name that was shown during a live recording, whichever label it ended on. */
  liveShownNames?: string[]
  /** Every name that was ever given by voice, also when the person has taken it back or refused it. */
  voiceAutoNamed?: { label: string; name: string; kind: 'self' | 'live' | 'voice' }[]
  speakersPending?: boolean
  aiSummary?: {
    content: string
    model: string
    generated_at: number
    wordsCutAt?: string
    /** Of the `trimInAccount` of the words that were read. */
    trimmedAt?: string
  }
  vocabularyDismissed?: string[]
  vocabularyAutoApplied?: { segments: AutoAppliedSegment[] }
  screenshots?: StagingScreenshot[]
  screenVideo?: StagingScreenVideo
  /** Where the recording starts in its uncut original, while a trim can be undone. */
  trimmedFrom?: Seconds
  /**
   * ISO text: when a trim last cut off words. What a model has written carries it along: a summary or AI notes with another
   * one, or none, may tell of words that are gone.
   */
  wordsCutAt?: string
  /** The trim in the account when the words were last read from there. They keep the times of the whole recording. */
  trimInAccount?: TranscriptTrim | null
  /** How much was cut off at the end. The recording is still dated by its uncut end. */
  trimmedTail?: Seconds
  /** Until the final pass has ended: the lines with what was heard where the person has corrected them live. */
  liveLines?: (TranscriptSegment & { recognizedText?: string })[]
  /** The final pass over a meeting's transcript, while it waits or runs. */
  transcriptCheck?: TranscriptCheck | null
  /** Much of the text is as it was heard live: the final pass had no time for it, failed, or was cut short. */
  isUnchecked?: boolean
  trashedAt?: number
}
