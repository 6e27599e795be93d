import type { CollectionLabel } from './collections'

/** A guess that a recording belongs in a collection. */
export interface FilingSuggestion {
  project: CollectionLabel
  recording: { id: string; mediaId: string; fileName: string }
  /** From 0 to 1. */
  confidence: number
  evidence: string | null
  suggestedAt: string | null
}

/** `GET /projects/suggestions` */
export interface FilingSuggestionsReply {
  suggestions: FilingSuggestion[]
}

export interface TitleSuggestion {
  key: string
  mediaId: string
  transcriptId: string
  title: string
  suggestedTitle: string
}

/** `GET /suggestions`. `badge` counts its cards; filing suggestions are counted in `LibraryCounts`. */
export interface SuggestionsInbox {
  titles: TitleSuggestion[]
  badge: number
}
