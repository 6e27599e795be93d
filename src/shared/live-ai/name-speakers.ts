/** Who the unnamed voices of a finished recording are. The reader asks this here, and the cloud service there. */
import { isRecord } from '../json'
import { parseTimestamp } from '../notes/timestamps'
import { attendeeDisplayName, peopleAttendees } from '../speakers/attendees'
import { isPlaceholderName, sameSpeakerLabel, speakerLabelText, speakerNameKey } from '../speakers/labels'
import { namesOfSpeakers, SPEAKER_NAME_MAX_LENGTH, speakerNameFor } from '../speakers/names'
import { collapseSpaces, withoutThoughts } from '../summary/answer-text'
import { clockText } from '../time/clock'
import { type Milliseconds, SECOND } from '../time/durations'
import type { AiHelper } from './helper'
import { readJsonAnswer } from './json-answer'
import { checkEvidence, nameHasEvidence, type SpeakerTurn } from './name-evidence'

/**
 * Counts whole lines with time, label and line break, not just the spoken text.
 */
const LOCAL_SUGGEST_MAX_TURN_CHARS = 6000
/**
 * Longer turns are cut before anything else uses them, so a quote from the part cut off cannot be
 * confirmed either.
 */
const MAX_TURN_LENGTH = 240
const MAX_LABELS = 8
const MAX_ATTENDEES = 20
const MAX_REASON_CHARS = 160
const CONFIDENCES = ['high', 'medium', 'low'] as const

type NameConfidence = (typeof CONFIDENCES)[number]

export interface SuggestedSpeakerName {
  /** As the transcript writes it. */
  label: string
  name: string
  confidence: NameConfidence
  /** What shows it, in words. */
  reason: string
}

export interface UnnamedRecording {
  segments: readonly { speaker?: string | null; start: Milliseconds; text: string }[]
  speakers: readonly { label: string; displayName: string | null }[]
  attendees: readonly string[]
  owner: string | null
}

/**
 * Serves both directions: the prompt is made from it, and the answer is checked against it.
 * Reading an answer with another recording's request would compare quotes with the wrong turns.
 */
interface NameSpeakersRequest {
  /** The labels that are asked about. */
  unnamed: string[]
  /** What the model is shown. */
  turns: SpeakerTurn[]
  transcript: string
  question: string
  /** Every text in which a proposed name must occur. */
  evidence: string
}

const LOCAL_SUGGEST_SYSTEM_PROMPT = `You find the names of the unnamed speakers of a transcript.
There are two kinds of evidence. "self": the speaker introduces themselves, as in "I am Priya". "addressed": someone else speaks to them by name, and they answer next.
Somebody who is only talked about is no speaker here. Leave out every speaker without evidence. Never guess.
"quote" copies the words that show it, and "at" is the time of that line. "confidence" is "high", "medium" or "low".
Format: {"suggestions":[{"label":"Speaker B","name":"Priya","confidence":"high","evidence":"self","quote":"I am Priya","at":"0:10"}]}
Without any evidence: {"suggestions":[]}
Output JSON only. First char {. /no_think`

export const nameSpeakersHelper: Pick<
  AiHelper<NameSpeakersRequest, { suggestions: SuggestedSpeakerName[] }>,
  'task' | 'prompt' | 'read'
> = {
  task: 'names',
  prompt: ({ transcript, question }) => ({ system: LOCAL_SUGGEST_SYSTEM_PROMPT, transcript, question }),
  read(text, request) {
    const suggestions = parseLocalSuggestions(text, request)
    // An empty list is truthy and is passed on as a valid answer; only null stays null.
    return suggestions && { suggestions }
  },
}

/** Null when every speaker has a name. */
export function buildLocalSuggestRequest(
  { segments, speakers, attendees, owner }: UnnamedRecording,
  budget = LOCAL_SUGGEST_MAX_TURN_CHARS,
): NameSpeakersRequest | null {
  const names = namesOfSpeakers(speakers)
  const turns = readTurns(segments)
  // One entry per voice, in order of first appearance. When a label is spelled in several ways
  // under the same key, the Map keeps the first position but the last spelling.
  const labels = [...new Map(turns.map(({ label }) => [speakerNameKey(label), label])).values()]
  // A label that is itself a name needs no question; it is listed below among those already named.
  // Of the others, the first eight voices to speak are asked about.
  const unnamed = labels.filter((label) => !speakerNameFor(names, label) && isLetterLabel(label)).slice(0, MAX_LABELS)
  if (unnamed.length === 0) return null

  const shown = selectTurns(turns, unnamed, budget)
  const transcript = shown.map(lineOf).join('\n')
  const guests = peopleAttendees(attendees).map((attendee) => collapseSpaces(attendeeDisplayName(attendee)))
  const invited = [...new Set(guests.filter(Boolean))].slice(0, MAX_ATTENDEES)
  const ownerName = collapseSpaces(owner ?? '').slice(0, SPEAKER_NAME_MAX_LENGTH)
  const named = [...new Set([...Object.values(names), ...labels.filter((label) => !isLetterLabel(label))])]
  // `evidence` repeats the guests, the owner and the known names beside the transcript, so a name
  // written there in full passes the first check. It must still pass checkEvidence, which looks
  // only at the turns.
  return {
    unnamed,
    turns: shown,
    transcript,
    question: [
      `Speakers to name: ${unnamed.join(', ')}`,
      `Recording owner: ${ownerName || 'unknown'}`,
      `Speakers already named: ${named.join(', ') || 'none'}`,
      `Calendar attendees: ${invited.join(', ') || 'none'}`,
      '',
      'Find the names of the speakers to name in the transcript above, and answer with JSON only.',
    ].join('\n'),
    evidence: [transcript, ...invited, ownerName, ...named].join('\n'),
  }
}

/** Only the names that the transcript supports. Null when the answer is of no use. */
export function parseLocalSuggestions(
  answer: string,
  { unnamed, turns, evidence }: NameSpeakersRequest,
): SuggestedSpeakerName[] | null {
  const items = readJsonAnswer(withoutThoughts(answer), (value) => {
    // The default applies only to a missing key, so an object without `suggestions` counts as
    // having found nothing. Anything that is no object, or whose `suggestions` is no list, gives
    // null and lets readJsonAnswer try its next reading.
    const { suggestions = [] } = isRecord(value) ? value : { suggestions: null }
    return Array.isArray(suggestions) ? suggestions.filter(isRecord) : null
  })
  const accepted = new Map<string, SuggestedSpeakerName>()
  for (const item of items ?? []) {
    // Takes the request's own spelling of the label, whatever the model wrote, and drops voices
    // that were not asked about.
    const label = unnamed.find((each) => sameSpeakerLabel(each, textIn(item.label)))
    const name = collapseSpaces(textIn(item.name))
    const confidence = CONFIDENCES.find((each) => each === textIn(item.confidence).trim().toLowerCase())
    // The first accepted proposal for a voice wins. A refused one does not block a later one,
    // because the label is stored only after all checks have passed.
    if (!label || accepted.has(label) || !confidence || !isName(name, label) || !nameHasEvidence(name, evidence))
      continue
    const quote = collapseSpaces(textIn(item.quote))
    // "[0:10]" is reduced to "0:10". Without any digit the time is null, and the quote is then
    // looked for in all turns with a stricter match.
    const at = /\d/.test(textIn(item.at)) ? parseTimestamp(textIn(item.at).replace(/[^\d:]/g, '')) : null
    const found = checkEvidence({ label, name, evidence: textIn(item.evidence), quote, at }, turns)
    if (!found) continue
    const reason = (collapseSpaces(textIn(item.reason)) || `"${quote}"`).slice(0, MAX_REASON_CHARS)
    // The model's own "high" holds only when the transcript leaves no doubt who was meant.
    // "medium" and "low" are never raised.
    accepted.set(label, {
      label,
      name,
      confidence: confidence === 'high' && !found.isSure ? 'medium' : confidence,
      reason,
    })
  }
  // Null when no JSON was found, but an empty list when every proposal was refused.
  return items && [...accepted.values()]
}

/** Each voice is shown with what was said before and after it, first once, then again while there is room. */
function selectTurns(turns: readonly SpeakerTurn[], unnamed: readonly string[], budget: number): SpeakerTurn[] {
  // The extra one is the line break that joins the lines.
  const costOf = (turn: SpeakerTurn) => lineOf(turn).length + 1
  if (turns.reduce((sum, turn) => sum + costOf(turn), 0) <= budget) return [...turns]

  const taken = new Set<SpeakerTurn>()
  // Turns are picked voice by voice, but the model has to read them in the order spoken to see who
  // answers whom.
  const inOrder = () => [...taken].sort((a, b) => a.index - b.index)
  const queues = unnamed.map((label) => turns.filter((turn) => sameSpeakerLabel(turn.label, label)))
  const longest = Math.max(...queues.map(({ length }) => length))
  let left = budget
  // The first pass takes the first turn of each voice, the second pass the second, and so on. A
  // talkative voice thus cannot use up the budget before the others have had their first turn.
  for (let pass = 0; pass < longest; pass++) {
    for (const { index } of queues.flatMap((queue) => queue[pass] ?? [])) {
      // Neighbours matter because a name is often said just before its owner answers. At either
      // end of the recording one of them is undefined and is skipped.
      for (const turn of [turns[index - 1], turns[index], turns[index + 1]]) {
        if (!turn || taken.has(turn)) continue
        left -= costOf(turn)
        // The selection ends at the first turn that does not fit, even if a later one is shorter.
        if (left < 0) return inOrder()
        taken.add(turn)
      }
    }
  }
  return inOrder()
}

/**
 * Numbering comes after the filter, so `index` is also the position in the returned list.
 * selectTurns relies on that to find neighbours, and checkEvidence to count the turns up to an
 * answer. Turns without text or a usable label, and those still marked "PENDING", get no number.
 */
function readTurns(segments: UnnamedRecording['segments']): SpeakerTurn[] {
  return segments
    .map(({ speaker, start, text }) => ({
      label: speaker?.trim() ?? '',
      at: start / SECOND,
      text: collapseSpaces(text).slice(0, MAX_TURN_LENGTH),
    }))
    .filter(({ label, text }) => text && speakerLabelText(label) && speakerNameKey(label) !== 'PENDING')
    .map((turn, index) => ({ index, ...turn }))
}

/**
 * The model copies the time in brackets into "at", which parseLocalSuggestions reads back to find
 * the turn.
 */
function lineOf({ at, label, text }: SpeakerTurn): string {
  return `[${clockText(at)}] ${label}: ${text}`
}

/** A label may itself be a name. */
function isLetterLabel(label: string): boolean {
  return /^speaker /i.test(speakerLabelText(label) ?? '')
}

function isName(name: string, label: string): boolean {
  // The group is optional, so an empty name counts as nothing too.
  const isNothing = /^(?:null|none|unknown|n\/a)?$/i.test(name)
  return !isNothing && name.length <= SPEAKER_NAME_MAX_LENGTH && !isPlaceholderName(name, label)
}

/**
 * A field of the wrong type becomes an empty string, which the checks then refuse instead of
 * throwing.
 */
function textIn(value: unknown): string {
  return typeof value === 'string' ? value : ''
}
