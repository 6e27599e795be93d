import type { VocabularyLimits } from '../text/vocabulary-terms'

/** `GET /preferences/vocabulary`, and the reply to every change of the list. */
export interface AccountVocabulary extends VocabularyLimits {
  terms: string[]
  /** By term in lower case. The service added a learned term after the same correction in several transcripts. */
  sources: Record<string, string>
}

export const LEARNED = 'learned'

/** `PUT /preferences/vocabulary` */
export interface VocabularyChange {
  terms: string[]
}

/** `POST /preferences/vocabulary/learned`: takes a learned term back for good. */
export interface LearnedTermAnswer {
  term: string
  action: 'undo'
}
