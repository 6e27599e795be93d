import { fold, foldAccents } from '../text/fold'
import type { FilingSuggestion } from './suggestions'
import type { ActionItem, TranscriptListItem } from './transcripts'

export const COLLECTION_COLORS = ['orange', 'cyan', 'violet', 'emerald', 'rose', 'amber', 'sky', 'lime'] as const

export type CollectionColor = (typeof COLLECTION_COLORS)[number]

/** A collection is called a project on the wire. */
export interface Collection {
  id: string
  name: string
  /** A recording whose title has it as a tag, like `#launch`, is filed here. */
  slug: string
  color: CollectionColor
  kind: string
  brief: string | null
  aliases: string[]
  memberCount: number
  lastActivityAt: string | null
  archived_at: string | null
  deleted_at: string | null
  /** The collection that has its recordings since a merge. An older service leaves it out. */
  merged_into?: string | null
  /** What files recordings in it by itself. An older service leaves them out. */
  rules?: FilingRule[]
}

/** As much of a collection as a recording's row shows. */
export type CollectionLabel = Pick<Collection, 'id' | 'name' | 'slug' | 'color'>

/** `GET /projects`, with those that are archived or in the trash; and `GET /projects/trash`. */
export interface CollectionsReply {
  projects: Collection[]
}

/** `POST /projects`, and `PATCH /projects/:id` with what changes. */
export interface CollectionFields {
  name: string
  kind?: string
  color?: CollectionColor
  brief?: string | null
  aliases?: string[]
}

export type CollectionChanges = Partial<CollectionFields> & { archived?: boolean }

export const COLLECTION_LIMITS = { name: 80, brief: 500, aliases: 20 }

/** The reply to both. */
export interface CollectionReply {
  project: Collection
}

/** Refuses a name that another collection has, which is then in the body as `existing`. */
export const COLLECTION_NAME_TAKEN = 'COLLECTION_NAME_TAKEN'

export type ExistingCollection = Pick<Collection, 'id' | 'name' | 'slug'>

/** `GET /projects/:id?limit&offset`: the collection, and a page of its finished recordings. */
export interface CollectionPageReply extends CollectionReply {
  recordings: TranscriptListItem[]
  pagination: { total: number; hasMore: boolean; nextOffset: number | null }
  /** Who spoke or was invited, those with the most recordings first. */
  people: CollectionPerson[]
  /** How many of the recordings neither a tag nor a rule has put here. */
  addedByHand: number
}

interface CollectionPerson {
  name: string
  recordingCount: number
  /** By which recordings may know them too, since they were renamed or merged on People. */
  otherNames?: string[]
}

/** `GET /projects/:id/overview` */
export interface CollectionOverview {
  projectId: string
  /** The newest open ones, at most `MOST_ACTION_ITEMS`. */
  actionItems: CollectionActionItem[]
  actionItemsTotal: number
  suggestions: FilingSuggestion[]
}

export const MOST_ACTION_ITEMS = 200

export interface CollectionActionItem extends Pick<ActionItem, 'key' | 'action' | 'owner' | 'due'> {
  recording: { id: string; fileName: string; createdAt: string }
}

/** `POST /projects/:id/recordings`. Refused as a whole when one of them is unknown. */
export type RecordingsToFile = { mediaIds: string[] } | { transcriptIds: string[] }

export const MOST_FILED_AT_ONCE = 200

/** `POST /projects/:id/recordings/bulk`. `toId` is where a move or a copy goes. */
export interface BulkFiling {
  action: 'move' | 'copy' | 'remove'
  toId?: string
  mediaIds: string[]
}

export interface BulkFilingReply {
  success: true
  added: number
  removed: number
}

/** `POST /projects/:id/merge` with `{ intoId }`. The merged collection goes to the trash. */
export interface MergeReply {
  success: true
  into: Collection
  moved: number
  alreadyThere: number
  trashedId: string
}

/** Files what matches it, from now on: meetings of a calendar series, or titles that hold a text. */
export interface CollectionRule {
  kind: 'calendar_series' | 'title_contains'
  value: string
  projectId: string
}

export type FilingRule = Omit<CollectionRule, 'projectId'>

/** `GET /collection-rules?kind` */
export interface CollectionRulesReply {
  rules: CollectionRule[]
}

/** `PUT /collection-rules`. `filed` counts the recordings that were there already and match. */
export interface CollectionRuleReply {
  rule: CollectionRule
  filed: number
}

/** What two names of the same collection have in common. Only symbols are compared as they are. */
export function collectionNameKey(name: string): string {
  return fold(foldAccents(name)) || name.trim()
}

/** The colour of a collection that was never given one. */
export function defaultCollectionColor(id: string): CollectionColor {
  let sum = 0
  for (const character of id) sum = (sum * 31 + (character.codePointAt(0) ?? 0)) % 1_000_003
  return COLLECTION_COLORS[sum % COLLECTION_COLORS.length] ?? 'cyan'
}
