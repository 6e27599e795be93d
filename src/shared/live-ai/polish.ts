/** A rewrite of notes in another style. Its answer is Markdown. */
import { isRecord } from '../json'
import type { AiHelper } from './helper'
import { textOf } from './json-answer'

export const POLISH_STYLES = ['tighter', 'clearer', 'formal', 'friendly', 'my-voice'] as const
type PolishStyle = (typeof POLISH_STYLES)[number]

export interface PolishRequest {
  notes: string
  style: PolishStyle
  /** For `my-voice`: something that the person wrote. */
  voiceSample?: string
}

const LOCAL_POLISH_STYLE_INSTRUCTIONS: Record<PolishStyle, string> = {
  tighter: 'Make these notes SHARPER and TIGHTER: cut filler and repetition, and use short, direct sentences.',
  clearer: 'Turn these rough notes into clear, complete sentences, and mend their spelling.',
  formal: 'Rewrite these notes in a formal, professional tone, fit to be sent to a client.',
  friendly: 'Rewrite these notes in a warm, plain tone, as for a close colleague.',
  'my-voice': 'Rewrite these notes in the voice of the style sample. Take its tone and wording, never its content.',
}

const SYSTEM_PROMPT = 'You are a careful editor of meeting notes.'
const RULES = `Keep every fact, name, number, heading, task box and time such as [~12:30]. Add nothing.
Write in the language of the notes. Output only the rewritten notes, as Markdown.`

/** A shorter answer has lost too much to be a rewrite. */
const MIN_LENGTH_SHARE = 0.3

const PREAMBLES = [
  /^here\b.*\b(polished|rewritten|tightened|version|notes)\s*[:-]?$/i,
  /^(polished|rewritten|tightened|formal|friendly|tighter)\s+(notes|version|markdown)\s*[:-]?$/i,
  /^(sure|okay)\b/i,
]

export const polishHelper: AiHelper<PolishRequest, { markdown: string }> = {
  name: 'polish',
  prompt: ({ notes, style, voiceSample }) => ({
    system: SYSTEM_PROMPT,
    transcript: '',
    question: buildLocalPolishPrompt(notes, style, voiceSample),
  }),
  read(text, { notes }) {
    const markdown = sanitizeLocalPolishOutput(text)
    return markdown && markdown.length >= notes.length * MIN_LENGTH_SHARE ? { markdown } : null
  },
  shape(value) {
    const markdown = isRecord(value) && textOf(value.markdown)
    return markdown ? { markdown } : null
  },
}

function buildLocalPolishPrompt(notes: string, style: PolishStyle, voiceSample?: string): string {
  const sample = style === 'my-voice' && voiceSample ? [`<style_sample>\n${voiceSample}\n</style_sample>`] : []
  const instruction = LOCAL_POLISH_STYLE_INSTRUCTIONS[style]
  return [...sample, `<notes>\n${notes}\n</notes>`, instruction, RULES, '/no_think'].join('\n\n')
}

export function sanitizeLocalPolishOutput(raw: unknown): string {
  const text = textOf(raw) ?? ''
  const opened = text.replace(/^```[a-z]*[ \t]*\r?\n/i, '')
  // Without an opening fence, a closing one belongs to a code block of the notes.
  const unwrapped = opened === text ? text : opened.replace(/```$/, '')
  return stripPolishPreamble(unwrapped.trim()).trim()
}

/** Drops a first line such as "Here is the polished version:". */
function stripPolishPreamble(text: string): string {
  const [firstLine = '', ...rest] = text.split('\n')
  const isPreamble = rest.length > 0 && PREAMBLES.some((pattern) => pattern.test(firstLine.trim()))
  return isPreamble ? rest.join('\n').replace(/^\s*\n/, '') : text
}
