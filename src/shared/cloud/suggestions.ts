import type { Seconds } from '../time/durations'
import type { Collection, CollectionLabel, CollectionRule } from './collections'
import type { SuggestionDecision } from './speakers'

/** A guess that a recording belongs in a collection. */
export interface FilingSuggestion {
  /** To turn it down, and to take that back: a dismissal of the kind `filing`. */
  key: string
  project: CollectionLabel
  recording: { id: string; mediaId: string; fileName: string }
  /** From 0 to 1. */
  confidence: number
  /** What led to it: the collection's name in the title, or people who are mostly met there. */
  evidence: { title: string | null; people: string[] } | null
  suggestedAt: string | null
}

/** `GET /projects/suggestions` */
export interface FilingSuggestionsReply {
  suggestions: FilingSuggestion[]
}

export interface InboxSpeakerSuggestion {
  id: string
  speakerId: string
  /** The letter of the voice. */
  label: string
  name: string
  confidence: 'high' | 'medium'
  reason: string
  /** Something that this voice says. */
  sample: { atSec: Seconds; text: string } | null
}

export interface InboxSpeakerCard {
  transcriptId: string
  mediaId: string
  title: string
  suggestions: InboxSpeakerSuggestion[]
}

export interface InboxTitleCard {
  key: string
  mediaId: string
  transcriptId: string
  title: string
  suggestedTitle: string
}

/** Recordings in no collection whose titles share words. */
export interface InboxNewCollectionCard {
  key: string
  name: string
  terms: string[]
  recordings: { mediaId: string; transcriptId: string; title: string }[]
  /** A collection that may be meant. */
  existing: Pick<Collection, 'id' | 'name'> | null
}

/** One name that is written in several ways, each with the number of recordings that do. */
export interface InboxDictionaryCard {
  key: string
  spellings: { spelling: string; recordings: number }[]
}

export type MergeSide = Pick<Collection, 'id' | 'name' | 'memberCount'>

export const MERGE_REASONS = ['same_name', 'similar_name', 'same_recordings'] as const

/** Two collections that look like one. The other one is merged into `intoId`. */
export interface InboxMergeCard {
  key: string
  a: MergeSide
  b: MergeSide
  reason: (typeof MERGE_REASONS)[number]
  /** How many recordings are in both. */
  shared: number
  intoId: string
}

/** A rule that would have filed what the person filed by hand. */
export interface InboxRuleCard extends Pick<CollectionRule, 'kind' | 'value' | 'projectId'> {
  key: string
  projectName: string
  label: string
  /** How many of the collection's recordings match, and how many others it would file at once. */
  matched: number
  wouldFile: number
}

/** `GET /suggestions`. `badge` counts its cards; filing suggestions are counted in `LibraryCounts`. */
export interface SuggestionsInbox {
  speakers: InboxSpeakerCard[]
  titles: InboxTitleCard[]
  newCollections: InboxNewCollectionCard[]
  dictionary: InboxDictionaryCard[]
  merges: InboxMergeCard[]
  rules: InboxRuleCard[]
  badge: number
}

/** `POST /suggestions/titles/:mediaId`. `edited` when the title is not the suggested one. */
export interface TitleAnswer {
  decision: SuggestionDecision
  title?: string
  edited?: true
}

/** `POST /suggestions/new-collections` */
export interface NewCollectionAnswer {
  key: string
  decision: SuggestionDecision
  name: string
  mediaIds: string[]
}

/** `POST /suggestions/dictionary` */
export interface DictionaryAnswer {
  key: string
  decision: SuggestionDecision
  spelling?: string
  /** Also where the name was written in another way before. */
  fixTranscripts?: boolean
}

/** `POST /suggestions/merges` and `POST /suggestions/rules` */
export interface CardAnswer {
  key: string
  decision: SuggestionDecision
}

/** The suggestion is no longer what the person read. */
export const SUGGESTION_CHANGED = 'SUGGESTION_CHANGED'
export const DICTIONARY_FULL = 'DICTIONARY_FULL'

export const DISMISSAL_KINDS = ['filing', 'title', 'new_collection', 'dictionary', 'merge', 'rule'] as const

/** `POST /suggestions/dismissals`. With `dismissed: false` a suggestion that was turned down is offered again. */
export interface SuggestionDismissal {
  kind: (typeof DISMISSAL_KINDS)[number]
  key: string
  dismissed: boolean
}
