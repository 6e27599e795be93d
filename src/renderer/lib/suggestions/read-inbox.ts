/*
 * Turns an untyped reply of the service into the inbox that the pages work with. Each group passes
 * through `cardsOf`, which hands its records one by one to the reader for that group. A reader
 * returns null when something essential is missing, and that card alone is dropped; lesser fields
 * get a default instead. Title and dictionary cards are checked and passed on as they came, while
 * the other kinds are rebuilt field by field.
 */
import {
  type InboxDictionaryCard,
  type InboxMergeCard,
  type InboxNewCollectionCard,
  type InboxRuleCard,
  type InboxSpeakerCard,
  type InboxSpeakerSuggestion,
  type InboxTitleCard,
  MERGE_REASONS,
  type MergeSide,
  type SuggestionsInbox,
} from '@shared/cloud/suggestions'
import { countOf, isNonEmptyText, isRecord, textOr } from '@shared/json'

/** Leaves out the cards that it cannot use. It never fails. */
export function readSuggestionsInbox(reply: unknown): SuggestionsInbox {
  // A reply that is no object reads as an empty inbox, not as an error.
  const inbox = isRecord(reply) ? reply : {}
  return {
    speakers: cardsOf(inbox.speakers, readSpeakers),
    titles: cardsOf(inbox.titles, (card) =>
      isNonEmptyText(card.mediaId) && isNonEmptyText(card.suggestedTitle) ? (card as unknown as InboxTitleCard) : null,
    ),
    newCollections: cardsOf(inbox.newCollections, readNewCollection),
    dictionary: cardsOf(inbox.dictionary, (card) =>
      isNonEmptyText(card.key) && Array.isArray(card.spellings) && card.spellings.length >= 2
        ? (card as unknown as InboxDictionaryCard)
        : null,
    ),
    merges: cardsOf(inbox.merges, readMerge),
    rules: cardsOf(inbox.rules, readRule),
    badge: countOf(inbox.badge),
  }
}

type Sent = Record<string, unknown>

/**
 * flatMap makes an empty array vanish, so a refused card leaves no gap: of a number, a usable card
 * and an unusable one, one card remains. A group that is no array becomes an empty one.
 */
function cardsOf<Card>(sent: unknown, read: (card: Sent) => Card | null): Card[] {
  return Array.isArray(sent) ? sent.flatMap((card) => (isRecord(card) ? (read(card) ?? []) : [])) : []
}

function readSpeakers({ transcriptId, mediaId, title, suggestions }: Sent): InboxSpeakerCard | null {
  // Read before the check, because a card whose suggestions are all unusable is dropped even when
  // its transcript is known.
  const read = cardsOf(suggestions, readSpeaker)
  if (!isNonEmptyText(transcriptId) || read.length === 0) return null
  return { transcriptId, mediaId: textOr(mediaId, ''), title: textOr(title, ''), suggestions: read }
}

/**
 * Both the id and the name are required. Any confidence other than 'high' counts as 'medium', so
 * an unknown value does not look more certain than it is.
 */
function readSpeaker({ id, speakerId, label, name, confidence, reason, sample }: Sent): InboxSpeakerSuggestion | null {
  if (!isNonEmptyText(id) || !isNonEmptyText(name)) return null
  return {
    id,
    speakerId: textOr(speakerId, ''),
    label: textOr(label, ''),
    name,
    confidence: confidence === 'high' ? 'high' : 'medium',
    reason: textOr(reason, ''),
    sample: readSample(sample),
  }
}

function readSample(sample: unknown): InboxSpeakerSuggestion['sample'] {
  // The negated comparison also refuses NaN, for which `>=` is false; 0 is allowed. A refused
  // sample is null, and its suggestion stays.
  if (!isRecord(sample) || typeof sample.atSec !== 'number' || !(sample.atSec >= 0)) return null
  return { atSec: sample.atSec, text: textOr(sample.text, '').trim() }
}

function readNewCollection(card: Sent): InboxNewCollectionCard | null {
  const { key, recordings, terms, existing } = card
  if (!isNonEmptyText(key) || !Array.isArray(recordings) || recordings.length === 0) return null
  // Half an `existing` counts as none: without both an id and a name it becomes null, and the card
  // itself is kept.
  const known = isRecord(existing) && isNonEmptyText(existing.id) && isNonEmptyText(existing.name)
  return {
    key,
    name: textOr(card.name, ''),
    recordings,
    terms: Array.isArray(terms) ? terms : [],
    existing: known ? { id: textOr(existing.id, ''), name: textOr(existing.name, '') } : null,
  }
}

function readMerge(card: Sent): InboxMergeCard | null {
  const [a, b] = [readSide(card.a), readSide(card.b)]
  // Equal ids would merge a collection with itself, so such a card is dropped.
  if (!isNonEmptyText(card.key) || !a || !b || a.id === b.id) return null
  // Used only when `intoId` is neither of the two ids. With 3 and 5 members that picks b; with 3
  // and 3 it picks a, as b has to be strictly larger.
  const larger = b.memberCount > a.memberCount ? b : a
  return {
    key: card.key,
    a,
    b,
    reason: MERGE_REASONS.find((reason) => reason === card.reason) ?? 'similar_name',
    shared: countOf(card.shared),
    intoId: [a.id, b.id].find((id) => id === card.intoId) ?? larger.id,
  }
}

function readSide(side: unknown): MergeSide | null {
  // The name must be text but may be empty, unlike the id.
  if (!isRecord(side) || !isNonEmptyText(side.id) || typeof side.name !== 'string') return null
  return { id: side.id, name: side.name, memberCount: countOf(side.memberCount) }
}

function readRule(card: Sent): InboxRuleCard | null {
  const { key, projectId, projectName, value } = card
  // Label and value stand in for each other, so one of them is enough. A blank label with the
  // value 'Standup' is shown as 'Standup', and a value that is no text is replaced by the label
  // below.
  const label = textOr(card.label, '').trim() || textOr(value, '').trim()
  if (!isNonEmptyText(key) || !isNonEmptyText(projectId) || typeof projectName !== 'string' || !label) return null
  return {
    key,
    projectId,
    projectName,
    kind: card.kind === 'title_contains' ? 'title_contains' : 'calendar_series',
    value: typeof value === 'string' ? value : label,
    label,
    matched: countOf(card.matched),
    wouldFile: countOf(card.wouldFile),
  }
}
