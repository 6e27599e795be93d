/*
 * Judges whether a model's answer is usable, after its thoughts are taken out. Chapters need only
 * one that can be parsed. The other two kinds must be neither a bare acknowledgement nor an echo
 * of the prompt, and a combined summary must also have text in its Summary section.
 */
import { NO_ANSWER } from '../failure-texts'
import { withoutThoughts } from './answer-text'
import { NOTES_LABEL } from './blueprint'
import { parseLocalChapters } from './chapters-answer'
import { parseQuorvelLLMOutput } from './parse'
import { polishLocalSummaryOutput } from './polish'

export type AnswerCheck = 'combined-summary' | 'write-up' | 'chapters'

const ACKNOWLEDGEMENT_RE =
  /^(?:(?:ok(?:ay)?|sure|certainly|of course|understood|got it|acknowledged)\s*(?:[,.!]|$)|I(?: understand| will|'ll| am ready|'m ready)\b|please (?:provide|share|send)\b)/i
const LONGEST_ACKNOWLEDGEMENT = 400

/** Returns why an answer can't be used, or null when it can. */
export function localSummaryProblem(answer: string, check: AnswerCheck): string | null {
  const text = withoutThoughts(answer).trim()
  if (!text) return NO_ANSWER
  if (check === 'chapters') return parseLocalChapters(text).length > 0 ? null : 'the answer has no chapters'
  if (looksLikeAcknowledgement(text)) return 'the model replied to the instructions instead of summarising the meeting'
  if (text.includes(NOTES_LABEL)) return 'the model repeated its instructions'
  if (check === 'write-up') return null
  const { summaryMarkdown } = parseQuorvelLLMOutput(polishLocalSummaryOutput(text))
  // Heading lines are removed first, so a summary of nothing but headings counts as none.
  return summaryMarkdown.replace(/^#.*/gm, '').trim() ? null : 'the answer has no Summary section'
}

function looksLikeAcknowledgement(text: string): boolean {
  // An answer that opens with `Sure,` still passes when it is long or has a line that begins like
  // a heading or a bullet.
  return text.length <= LONGEST_ACKNOWLEDGEMENT && ACKNOWLEDGEMENT_RE.test(text) && !/^\s*[#*-]/m.test(text)
}
