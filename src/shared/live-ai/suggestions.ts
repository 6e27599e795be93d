/** Three things that the person might note, ask or do at this point of a meeting. */
import { isRecord } from '../json'
import type { AiHelper, MeetingFacts, TranscriptRequest } from './helper'
import { readJsonAnswer, recordsOf, textOf } from './json-answer'
import { boundUserNotes, buildQuestion, fenced, JSON_ONLY_RULE } from './question'

const KINDS = ['note', 'question', 'action'] as const
const MAX_SUGGESTIONS = 3

export interface Suggestion {
  label: string
  kind: (typeof KINDS)[number]
  text: string
}

interface SuggestionsAnswer {
  suggestions: Suggestion[]
}

interface SuggestionsFacts extends MeetingFacts {
  userNotes: string
}

type SuggestionsRequest = TranscriptRequest & SuggestionsFacts

const LOCAL_SUGGESTIONS_SYSTEM_PROMPT = `You help somebody take notes in a running meeting. Give EXACTLY 3 suggestions about its latest minutes that the notes lack.
"kind" is "note" (a fact worth writing down), "question" (something worth asking now) or "action" (a task that was agreed).
"label" has 2-4 words. "text" is one sentence, ready to stand in the notes.
Real names only: never write an anonymous label such as "Speaker A".
Format: {"suggestions":[{"label":"...","kind":"note","text":"..."}]}
${JSON_ONLY_RULE}`

export const suggestionsHelper: AiHelper<SuggestionsRequest, SuggestionsAnswer> = {
  name: 'suggestions',
  prompt: (request) => ({
    system: LOCAL_SUGGESTIONS_SYSTEM_PROMPT,
    transcript: request.transcriptText,
    question: buildLocalSuggestionsQuestion(request),
  }),
  read(text) {
    const answer = parseLocalSuggestionsResponse(text)
    return answer.suggestions.length > 0 ? answer : null
  },
  shape: shapeSuggestions,
}

export function buildLocalSuggestionsQuestion(facts: SuggestionsFacts): string {
  return buildQuestion(
    facts,
    fenced("User's Notes", boundUserNotes(facts.userNotes)),
    'Produce exactly 3 suggestions from the transcript above. Output JSON only.',
  )
}

export function parseLocalSuggestionsResponse(raw: unknown): SuggestionsAnswer {
  return readJsonAnswer(raw, shapeSuggestions) ?? { suggestions: [] }
}

/** Null when no entry is usable. */
function shapeSuggestions(value: unknown): SuggestionsAnswer | null {
  const suggestions = recordsOf(isRecord(value) && value.suggestions).flatMap((entry) => {
    const [label, text] = [textOf(entry.label), textOf(entry.text)]
    const kind = KINDS.find((known) => known === textOf(entry.kind)?.toLowerCase()) ?? 'note'
    return label && text ? { label, kind, text } : []
  })
  return suggestions.length > 0 ? { suggestions: suggestions.slice(0, MAX_SUGGESTIONS) } : null
}
