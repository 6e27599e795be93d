import { randomUUID } from 'node:crypto'
import { setImmediate } from 'node:timers/promises'
import { createCollection } from '@cloud/areas/collections/collections'
import { addMembers, mergeCollections, requireOwnSessions, setRule } from '@cloud/areas/collections/filing'
import { replaceText } from '@cloud/areas/corrections/replace-text'
import { findTranscriptsWith } from '@cloud/areas/search/search'
import { renameSession } from '@cloud/areas/sessions/work-sessions'
import { decideNameSuggestion } from '@cloud/areas/speakers/name-suggestions'
import { renameSpeakers } from '@cloud/areas/speakers/speakers'
import { getOwnTranscript } from '@cloud/areas/transcripts/transcripts'
import { addTerm, getVocabulary, isNewTerm } from '@cloud/areas/vocabulary/vocabulary'
import { Refusal } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import type { SuggestionDecision } from '@shared/cloud/speakers'
import {
  type CardAnswer,
  DICTIONARY_FULL,
  type DictionaryAnswer,
  type NewCollectionAnswer,
  SUGGESTION_CHANGED,
  type SuggestionDismissal,
  type TitleAnswer,
} from '@shared/cloud/suggestions'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { findRanges } from '@shared/text/transcript-find'
import { listFacts } from './facts'
import { decisionOf, readInbox, setDecision } from './inbox'
import { suggestSpeakersOf, suggestTitles } from './recording-cards'

const changed = () => new Refusal(409, SUGGESTION_CHANGED, 'This suggestion has changed meanwhile')

/** Undefined when the same answer has been given before: its reply was lost, and is sent again. */
function findOpen<Card extends { key: string }>(
  store: Store,
  userId: string,
  kind: SuggestionDismissal['kind'],
  cards: Card[],
  { key, decision }: CardAnswer,
): Card | undefined {
  const card = cards.find((each) => each.key === key)
  if (!card && decisionOf(store, userId, kind, key) !== decision) throw changed()
  return card
}

export function answerSpeaker(
  store: Store,
  userId: string,
  transcriptId: string,
  suggestionId: string,
  decision: SuggestionDecision,
) {
  return store.transaction(() => {
    const recording = listFacts(store, userId).find(({ id }) => id === transcriptId)
    const suggestions = recording ? suggestSpeakersOf(store, userId, recording) : []
    const suggestion = suggestions.find(({ id }) => id === suggestionId)
    if (!suggestion) throw changed()
    const { speakerId, label, name, confidence, reason } = suggestion
    if (!decideNameSuggestion(store, transcriptId, suggestionId, decision)) {
      store.run(
        `INSERT INTO speaker_suggestions (id, transcript_id, label, name, confidence, reason, decision)
         VALUES (:id, :transcriptId, :label, :name, :confidence, :reason, :decision)`,
        { id: randomUUID(), transcriptId, label, name, confidence, reason, decision },
      )
    }
    const isAccepted = decision === 'accepted'
    if (isAccepted) renameSpeakers(store, userId, transcriptId, [{ id: speakerId, displayName: name }])
    return { id: suggestionId, status: decision, renamed: isAccepted }
  })
}

export function answerTitle(store: Store, userId: string, mediaId: string, { decision, title, edited }: TitleAnswer) {
  return store.transaction(() => {
    const recording = listFacts(store, userId).find((each) => each.mediaId === mediaId)
    const key = `title:${mediaId}`
    const card = findOpen(store, userId, 'title', recording ? suggestTitles([recording]) : [], { key, decision })
    if (!recording || !card) return { mediaId, decision, title: recording?.name ?? null }
    if (decision === 'accepted') {
      const isAsSuggested = title === card.suggestedTitle
      if (!title?.trim() || (!isAsSuggested && !edited)) throw changed()
      renameSession(store, userId, recording.sessionId, title.trim())
    }
    setDecision(store, userId, 'title', key, decision)
    return { mediaId, decision, title: decision === 'accepted' ? (title?.trim() ?? null) : null }
  })
}

export function answerNewCollection(store: Store, userId: string, answer: NewCollectionAnswer) {
  const { key, decision, name, mediaIds } = answer
  return store.transaction(() => {
    const isOpen = findOpen(store, userId, 'new_collection', readInbox(store, userId).newCollections, answer)
    // What was accepted before has its collection: the name is then refused as taken, and the page offers that one.
    if (decision === 'rejected') {
      if (isOpen) setDecision(store, userId, 'new_collection', key, decision)
      return { key, decision, project: null, filed: 0 }
    }
    const project = createCollection(store, userId, { name })
    const filed = addMembers(store, project.id, requireOwnSessions(store, userId, { mediaIds }), 'suggestion')
    setDecision(store, userId, 'new_collection', key, decision)
    return { key, decision, project: { id: project.id, name: project.name }, filed }
  })
}

export async function answerDictionary(store: Store, userId: string, answer: DictionaryAnswer) {
  const { key, decision, spelling = '', fixTranscripts = false } = answer
  const card = findOpen(store, userId, 'dictionary', readInbox(store, userId).dictionary, answer)
  if (!card) return { key, decision, fixed: null }
  const others = card.spellings.map((each) => each.spelling).filter((each) => each !== spelling)
  if (decision === 'accepted') {
    if (others.length === card.spellings.length) throw changed()
    if (isNewTerm(store, userId, spelling) && !addTerm(store, userId, spelling, null) && isFull(store, userId)) {
      throw new Refusal(409, DICTIONARY_FULL, 'The dictionary is full')
    }
  }
  const isToFix = decision === 'accepted' && fixTranscripts
  const fixed = isToFix ? await fixSpelling(store, userId, others, spelling) : null
  setDecision(store, userId, 'dictionary', key, decision)
  return { key, decision, fixed }
}

function isFull(store: Store, userId: string): boolean {
  const { terms, maxTerms } = getVocabulary(store, userId)
  return terms.length >= maxTerms
}

/**
 * Returns how many recordings were changed. The names of speakers come last: if the service ends before, the suggestion is
 * made again because of them.
 */
async function fixSpelling(store: Store, userId: string, wrong: string[], right: string): Promise<number> {
  const fixed = new Set<string>()
  for (const fix of [fixText, fixSpeakers]) {
    for (const find of wrong) {
      for (const id of findTranscriptsWith(store, userId, find)) {
        // Other requests go on meanwhile: there may be hundreds of recordings.
        await setImmediate()
        const transcript = getOwnTranscript(store, userId, id)
        if (transcript && fix(store, userId, transcript, find, right)) fixed.add(id)
      }
    }
  }
  return fixed.size
}

/** In the words and the summary. Returns whether anything was changed. */
function fixText(store: Store, userId: string, { id }: TranscriptDetail, find: string, right: string): boolean {
  const request = { find, replace: right, addToDictionary: false, summary: true } as const
  const { replacements, summaryReplacements } = replaceText(store, userId, id, request)
  return replacements + summaryReplacements > 0
}

function fixSpeakers(store: Store, userId: string, transcript: TranscriptDetail, find: string, right: string): boolean {
  const renames = transcript.speakers.flatMap(({ id, displayName }) => {
    const [place] = findRanges(displayName ?? '', find)
    if (!displayName || !place) return []
    return { id, displayName: displayName.slice(0, place.start) + right + displayName.slice(place.end) }
  })
  if (renames.length > 0) renameSpeakers(store, userId, transcript.id, renames)
  return renames.length > 0
}

export function answerMerge(store: Store, userId: string, answer: CardAnswer) {
  const { key, decision } = answer
  return store.transaction(() => {
    const card = findOpen(store, userId, 'merge', readInbox(store, userId).merges, answer)
    if (!card && decision === 'accepted') throw changed()
    if (card) setDecision(store, userId, 'merge', key, decision)
    if (!card || decision === 'rejected') return { key, decision, into: null, moved: 0 }
    const { into, moved } = mergeCollections(
      store,
      userId,
      card.intoId === card.a.id ? card.b.id : card.a.id,
      card.intoId,
    )
    return { key, decision, into: { id: into.id, name: into.name }, moved }
  })
}

export function answerRule(store: Store, userId: string, answer: CardAnswer) {
  const { key, decision } = answer
  return store.transaction(() => {
    const card = findOpen(store, userId, 'rule', readInbox(store, userId).rules, answer)
    if (card) setDecision(store, userId, 'rule', key, decision)
    if (!card || decision === 'rejected') return { key, decision, filed: 0 }
    const { kind, value, projectId } = card
    return { key, decision, filed: setRule(store, userId, { kind, value, projectId }) }
  })
}
