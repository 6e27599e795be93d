/** The health card of a meeting: four scores, a headline and some advice. */
import { isRecord } from '../json'
import type { AiHelper, MeetingFacts, TranscriptRequest } from './helper'
import { numberOf, readJsonAnswer, textOf, textsOf } from './json-answer'
import { buildQuestion, fenced, JSON_ONLY_RULE, labelled } from './question'

/**
 * The system prompt spells these names out as JSON keys, and shapeCritique writes out one line for
 * each. The Record type makes the compiler ask for a new name in shapeCritique, but nothing checks
 * the prompt text.
 */
export const CRITIQUE_SCORES = ['clarity', 'ownership', 'focus', 'balance'] as const
export type CritiqueScore = (typeof CRITIQUE_SCORES)[number]

export interface MeetingCritique {
  /** From 0 to 100. */
  scores: Record<CritiqueScore, number>
  headline: string
  feedback: string[]
}

interface CritiqueFacts extends MeetingFacts {
  notes: string
  agenda?: string
}

export type CritiqueRequest = TranscriptRequest & CritiqueFacts

const MAX_FEEDBACK_LINES = 4
const NEUTRAL_SCORE = 50

const LOCAL_CRITIQUE_SYSTEM_PROMPT = `You are a fair meeting coach. Judge the meeting only by its transcript and notes.
Score each from 0 to 100:
- clarity: decisions and next steps were said plainly
- ownership: tasks got an owner and a date
- focus: the talk stayed on its subject
- balance: everybody had room to speak
Add a headline of one sentence and 1 to 4 short pieces of advice that refer to what was said.
Format: {"scores":{"clarity":0,"ownership":0,"focus":0,"balance":0},"headline":"...","feedback":["..."]}
${JSON_ONLY_RULE}`

export const critiqueHelper: AiHelper<CritiqueRequest, MeetingCritique> = {
  name: 'critique',
  prompt: (request) => ({
    system: LOCAL_CRITIQUE_SYSTEM_PROMPT,
    transcript: request.transcriptText,
    question: buildLocalCritiqueQuestion(request),
  }),
  read: parseLocalCritiqueResponse,
  shape: shapeCritique,
}

function buildLocalCritiqueQuestion(facts: CritiqueFacts): string {
  return buildQuestion(
    facts,
    labelled('Meeting agenda/description', facts.agenda),
    fenced('Enhanced Notes', facts.notes.trim() || '(empty)'),
    'Produce the meeting health card JSON for the transcript above. Output JSON only.',
  )
}

export function parseLocalCritiqueResponse(raw: unknown): MeetingCritique | null {
  return readJsonAnswer(raw, shapeCritique)
}

function shapeCritique(value: unknown): MeetingCritique | null {
  // Null sends readJsonAnswer on to its next, more forgiving reading of the same text.
  if (!isRecord(value) || !isRecord(value.scores)) return null
  const given = value.scores
  // A number is clamped, so 150 becomes 100 and -3 becomes 0. A missing score or a string such as
  // "80" gives null and so 50, while a real 0 survives because `??` replaces only null and
  // undefined.
  const score = (name: CritiqueScore) => numberOf(given[name], 100) ?? NEUTRAL_SCORE
  const headline = textOf(value.headline)
  // Blank and non-string entries go before the cut, so they take none of the four places.
  const feedback = textsOf(value.feedback).slice(0, MAX_FEEDBACK_LINES)
  // Scores can be mended with a neutral value, but words cannot: without a headline or any advice
  // the whole card is refused.
  if (!headline || feedback.length === 0) return null
  return {
    scores: {
      clarity: score('clarity'),
      ownership: score('ownership'),
      focus: score('focus'),
      balance: score('balance'),
    },
    headline,
    feedback,
  }
}
