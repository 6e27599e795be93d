/** What the library suggests about single recordings and the names in them. */
import { listNameSuggestions } from '@cloud/areas/speakers/name-suggestions'
import { getOwnTranscript } from '@cloud/areas/transcripts/transcripts'
import type { Store } from '@cloud/store/store'
import type {
  InboxDictionaryCard,
  InboxSpeakerCard,
  InboxSpeakerSuggestion,
  InboxTitleCard,
} from '@shared/cloud/suggestions'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { groupBy } from '@shared/group-by'
import { namesOfSpeakers, speakerNameFor } from '@shared/speakers/names'
import { SECOND } from '@shared/time/durations'
import { peopleOf, type RecordingFacts } from './facts'
import { distanceBetween, wordsOf } from './words'

/**
 * Limits the work as well as the list, since each card needs its whole transcript loaded.
 */
const MOST_SPEAKER_CARDS = 30
/** "Yes." says little about whose voice it is. */
const TELLING_SAMPLE_LENGTH = 20

/** The title that a summary proposed, unless the person has chosen one. */
export function suggestTitles(facts: RecordingFacts[]): InboxTitleCard[] {
  // The key holds the recording and not the proposed title, so one rejection also covers a
  // different title proposed later.
  return facts.flatMap(({ id, mediaId, name, isRenamed, suggestedName }) =>
    !isRenamed && suggestedName && suggestedName !== name
      ? { key: `title:${mediaId}`, mediaId, transcriptId: id, title: name, suggestedTitle: suggestedName }
      : [],
  )
}

/**
 * Goes through the recordings in the order of the facts and loads a transcript only where a stored
 * name or a remaining guest makes a suggestion likely.
 */
export function suggestSpeakers(store: Store, userId: string, facts: RecordingFacts[]): InboxSpeakerCard[] {
  // The ids aren't limited to this user. The loop below picks out those that are in the user's own
  // facts.
  const sql = 'SELECT DISTINCT transcript_id AS id FROM speaker_suggestions WHERE decision IS NULL'
  const found = new Set(store.all<{ id: string }>(sql).map(({ id }) => id))
  const cards: InboxSpeakerCard[] = []
  for (const recording of facts) {
    if (cards.length === MOST_SPEAKER_CARDS) break
    if (!found.has(recording.id) && !remainingGuest(store, recording)) continue
    const suggestions = suggestSpeakersOf(store, userId, recording)
    // Still empty when, for example, a stored suggestion has a label that no voice in the
    // transcript has now.
    if (suggestions.length > 0) {
      cards.push({ transcriptId: recording.id, mediaId: recording.mediaId, title: recording.name, suggestions })
    }
  }
  return cards
}

/** Names that a language model found, or the last invited guest for the last voice without a name. */
export function suggestSpeakersOf(store: Store, userId: string, recording: RecordingFacts): InboxSpeakerSuggestion[] {
  const transcript = getOwnTranscript(store, userId, recording.id)
  if (!transcript) return []
  const stored = listNameSuggestions(store, transcript)
  // The guess from the invitation is only a fallback: one stored suggestion is enough to leave it
  // out.
  const suggestions = stored.length > 0 ? stored : suggestGuest(store, transcript, recording)
  return suggestions.flatMap(({ id, label, name, reason, ...suggestion }) => {
    const speaker = transcript.speakers.find((each) => each.label === label)
    if (!speaker) return []
    // Whatever isn't 'high' is passed on as 'medium', so a card has just these two levels.
    const confidence = suggestion.confidence === 'high' ? 'high' : 'medium'
    return { id, speakerId: speaker.id, label, name, confidence, reason, sample: sampleOf(transcript, label) }
  })
}

/**
 * Gives one suggestion or none, in the same shape as the stored ones, so that the caller can treat
 * both alike.
 */
function suggestGuest(store: Store, { id, speakers }: TranscriptDetail, recording: RecordingFacts) {
  const name = remainingGuest(store, recording)
  const names = namesOfSpeakers(speakers)
  const unnamed = speakers.find(({ label }) => !speakerNameFor(names, label))
  if (!name || !unnamed) return []
  const { label } = unnamed
  // The decision isn't looked at: a row for this voice and name, answered or not, keeps the guess
  // from being made.
  const sql = 'SELECT 1 FROM speaker_suggestions WHERE transcript_id = ? AND label = ? AND name = ?'
  if (store.get(sql, id, label, name)) return []
  const reason = 'Everybody else in the invitation has a name already.'
  // The id is built from the voice, as in guest-s1, because no row is behind this suggestion. It
  // stays the same between reads, so an answer can refer to it.
  return [{ id: `guest-${unnamed.id}`, label, name, confidence: 'medium', reason }]
}

/** Everybody else who was invited has a voice by now, and one voice has no name. */
function remainingGuest(store: Store, { id, speakers, guests }: RecordingFacts): string | null {
  // Costs no query, so it goes first. Two guests need exactly one named voice. It also rules out
  // an empty guest list, for which the count would have to be -1.
  if (speakers.length !== guests.length - 1) return null
  const present = new Set(speakers.map(keyOfName))
  const missing = guests.filter((guest) => !present.has(keyOfName(guest)))
  // One missing guest proves that the named voices are the other guests. With guests Ewa and Jan
  // and a voice named Bo, both guests are missing and nothing is suggested. The voices are counted
  // last, as that takes a query: an extra unnamed voice would make it unclear who the guest is.
  return (missing.length === 1 && countVoices(store, id) === guests.length && missing[0]) || null
}

function countVoices(store: Store, id: string): number {
  const sql =
    'SELECT json_array_length(speakers_json) AS count FROM transcripts WHERE id = ? AND json_valid(speakers_json)'
  // Without valid JSON there is no row and the count is 0, which never equals the number of
  // guests, as that is at least 1 here.
  return store.get<{ count: number }>(sql, id)?.count ?? 0
}

/**
 * Sorting the words makes their order irrelevant, so "Nowak Ewa" and "Ewa Nowak" are the same
 * person.
 */
const keyOfName = (name: string) =>
  wordsOf(name)
    .map(({ key }) => key)
    .sort()
    .join(' ')

function sampleOf({ segments }: TranscriptDetail, label: string): InboxSpeakerSuggestion['sample'] {
  const own = segments.filter(({ speaker, text }) => speaker === label && text.trim())
  // Takes the first line of 20 characters or more, or else the voice's first line that isn't
  // blank. "March works for me." has 19, so it is used only when no longer line follows. A voice
  // without text has no sample.
  const line = own.find(({ text }) => text.trim().length >= TELLING_SAMPLE_LENGTH) ?? own[0]
  return line ? { atSec: line.start / SECOND, text: line.text.trim() } : null
}

/**
 * One spelling of one word of a name. The key is its lower-case form, and the set of recordings
 * counts each recording once, even if two people in it share the word.
 */
interface NameWord {
  text: string
  key: string
  recordings: Set<string>
}

/** People whose full names differ in one letter or accent, like Priya and Pria Nair. */
export function suggestSpellings(facts: RecordingFacts[]): InboxDictionaryCard[] {
  const uses = new Map<string, { words: string[]; recordings: Set<string> }>()
  for (const recording of facts) {
    for (const name of peopleOf(recording)) {
      // Apostrophes and hyphens belong to a word, so O’Brien stays whole, while digits and dots
      // separate words. A name without letters gives no words.
      const use = uses.get(name) ?? { words: name.match(/[\p{L}\p{M}'’-]+/gu) ?? [], recordings: new Set() }
      uses.set(name, use)
      use.recordings.add(recording.id)
    }
  }
  // Each word in turn is cut to its first letter and the rest of the name kept. Priya Nair gives
  // "p nair" and "priya n", Prija Nair gives "p nair" and "prija n". They meet under "p nair",
  // where Priya and Prija are compared. Spellings that differ in the first letter never meet, and
  // single-word names have nothing else to match on.
  const variants = [...uses.values()]
    .filter(({ words }) => words.length >= 2)
    .flatMap(({ words, recordings }) =>
      words.map((text, place) => ({
        text,
        recordings,
        rest: words.toSpliced(place, 1, text.charAt(0)).join(' ').toLowerCase(),
      })),
    )
  // Keyed by the spellings, so the same pair found under two surnames makes one card, with the
  // counts of the later group.
  const cards = new Map<string, InboxDictionaryCard>()
  for (const group of groupBy(variants, ({ rest }) => rest).values()) {
    const words = mergeSame(group)
    const [main] = words
    // Each spelling is compared with the most frequent one only, not with the others.
    const others = words.slice(1).filter((word) => main && looksMisspelt(word.key, main.key))
    if (!main || others.length === 0) continue
    const spellings = [main, ...others]
    // Sorted, so the key stays dict:prija|priya when the other spelling becomes the more frequent
    // one and an earlier answer still applies.
    const key = `dict:${spellings
      .map((word) => word.key)
      .sort()
      .join('|')}`
    cards.set(key, {
      key,
      spellings: spellings.map(({ text, recordings }) => ({ spelling: text, recordings: recordings.size })),
    })
  }
  return [...cards.values()]
}

/** The most frequent one first. */
function mergeSame(group: { text: string; recordings: Set<string> }[]): NameWord[] {
  // Spellings that differ only in case are one word here, shown as it was first met.
  const words = [...groupBy(group, ({ text }) => text.toLowerCase())].map(([key, same]) => ({
    key,
    text: same[0]?.text ?? key,
    recordings: new Set(same.flatMap(({ recordings }) => [...recordings])),
  }))
  return words.sort((a, b) => b.recordings.size - a.recordings.size)
}

function looksMisspelt(word: string, right: string): boolean {
  // Short names are left alone because one letter often makes another name: Jon and Joan are one
  // apart, but Jon has only three letters.
  return Math.min(word.length, right.length) >= 4 && distanceBetween(word, right) === 1
}
