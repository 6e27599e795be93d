import type { ReplacedText } from '@shared/recordings/replace-words'
import type { TranscriptWord } from '@shared/recordings/transcript'
import type { IpcResult } from '@shared/results'
import type { Seconds } from '@shared/time/durations'
import type * as z from 'zod'
import { request } from '../../operations'
import type * as schemas from '../../schemas/local-recordings'

/** A term of the person's dictionary, and the places where the transcript spells it differently. */
export interface SpellingSuggestionGroup {
  key: string
  from: string
  to: string
  count: number
  occurrences: { id: string; segmentIndex: number; time: Seconds; before: string; original: string; after: string }[]
}

export interface AppliedSpelling {
  from: string
  to: string
  count: number
}

export interface Spellings {
  suggestions: SpellingSuggestionGroup[]
  /** Corrected without asking. All of them can be undone together. */
  autoApplied: AppliedSpelling[]
  /** The transcript is being rewritten, so there is nothing to suggest yet. */
  busy: boolean
}

/** Only the transcript of a recording that is kept on this computer can be corrected here. */
type SpellingResult<Data = unknown> = IpcResult<Data, 'NOT_LOCAL'>

/** The part of `offline.queue` that corrects the words of transcripts: as the person says, or by their dictionary. */
export const spelling = {
  replaceText:
    request<
      (
        correction: z.infer<typeof schemas.textCorrection>,
      ) => IpcResult<
        { replacements: number; summaryReplacements: number; replaced: ReplacedText<TranscriptWord> },
        'OCCURRENCE_GONE'
      >
    >('offline:queue:replace-text'),
  /** Undoes such a correction, and returns how many lines have their earlier words again. */
  restoreText:
    request<(replaced: z.infer<typeof schemas.replacedText>) => IpcResult<{ restored: number }>>(
      'offline:queue:restore-text',
    ),
  spellingSuggestions: request<(recording: z.infer<typeof schemas.spelledRecording>) => SpellingResult<Spellings>>(
    'offline:queue:spelling-suggestions',
  ),
  /** With `key` everywhere, with `ids` only in these places. */
  acceptSpellingSuggestions: request<
    (pick: z.infer<typeof schemas.spellingPick>) => SpellingResult<{ replaced: number }>
  >('offline:queue:accept-spelling-suggestions'),
  /** The spelling is never suggested again for this recording. */
  dismissSpellingSuggestion: request<(suggestion: z.infer<typeof schemas.spellingSuggestion>) => SpellingResult>(
    'offline:queue:dismiss-spelling-suggestion',
  ),
  undoAutoSpellings: request<
    (recording: z.infer<typeof schemas.spelledRecording>) => SpellingResult<{ restored: number }>
  >('offline:queue:undo-auto-spellings'),
}
