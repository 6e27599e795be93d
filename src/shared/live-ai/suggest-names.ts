/** Other titles for a recording. */
import { isRecord } from '../json'
import { unquote, withoutThoughts } from '../summary/answer-text'
import { fold } from '../text/fold'
import type { AiHelper } from './helper'
import { textsOf } from './json-answer'

const SUGGEST_NAMES_COUNT = 3
const MAX_NAME_CHARS = 80

interface SuggestNamesRequest {
  /** The recording's summary, or its words. */
  transcriptText: string
  /** The name that it has. */
  title: string
}

export const suggestNamesHelper: AiHelper<SuggestNamesRequest, { names: string[] }> = {
  name: 'suggest-names',
  prompt: ({ transcriptText, title }) => ({
    system: 'You give recordings short, precise titles.',
    transcript: transcriptText,
    question: buildSuggestNamesPrompt(title),
  }),
  read: (text, { title }) => namesOrNull(parseSuggestedNames(text, title)),
  shape: (value) => namesOrNull(isRecord(value) ? textsOf(value.names) : []),
}

export function buildSuggestNamesPrompt(title: string): string {
  const current = title.trim()
  return [
    `Suggest ${SUGGEST_NAMES_COUNT} alternative titles for this recording.`,
    'Each title has 2 to 8 words, is specific to what was said, and is in the language of the transcript.',
    ...(current ? [`It is called "${current}" now. Do not repeat or merely reword that.`] : []),
    `Output exactly ${SUGGEST_NAMES_COUNT} lines, one title per line. No numbering, no quotes, no explanation. /no_think`,
  ].join('\n')
}

/** The usable lines of the answer, in its order. */
export function parseSuggestedNames(answer: string, currentTitle: string): string[] {
  const taken = new Set([fold(currentTitle)])
  const isNew = (name: string) => !taken.has(fold(name)) && Boolean(taken.add(fold(name)))
  return withoutThoughts(answer)
    .split('\n')
    .map(cleanLine)
    .filter((name) => name.length <= MAX_NAME_CHARS && fold(name).length > 1 && !/[:：]$/.test(name) && isNew(name))
    .slice(0, SUGGEST_NAMES_COUNT)
}

/** Without list mark, emphasis, quotes and full stop. */
function cleanLine(line: string): string {
  const bare = line
    .trim()
    .replace(/^(?:[-*+•]|\d+[.)])\s+/, '')
    .replaceAll('**', '')
  return unquote(unquote(bare))
    .replace(/[.。]+$/, '')
    .trim()
}

function namesOrNull(names: string[]): { names: string[] } | null {
  return names.length > 0 ? { names } : null
}
