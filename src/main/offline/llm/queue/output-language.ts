/** Keeps a model from answering in the language of its English instructions. */
import type { LlmJobPayload } from '@shared/models/llm-job'
import { detectTextLanguage } from './detect-language'

export const OUTPUT_LANGUAGE_NAMES: Record<string, string> = {
  en: 'English',
  fr: 'French',
  de: 'German',
  es: 'Spanish',
  it: 'Italian',
  pt: 'Portuguese',
  nl: 'Dutch',
  pl: 'Polish',
  ru: 'Russian',
  tr: 'Turkish',
  hi: 'Hindi',
  da: 'Danish',
  sv: 'Swedish',
  nb: 'Norwegian Bokmål',
  fi: 'Finnish',
  ar: 'Arabic',
  ja: 'Japanese',
  ko: 'Korean',
  zh: 'Chinese',
  id: 'Indonesian',
}

/** Headings, labels and values that stay English in every language. */
const FIXED_WORDS_RE = /^#.*|\*\*[^*\n]+:\*\*|\b(?:Due:|Priority:|Not specified|Unassigned|High|Medium|Low)/gm
const SPEAKER_RE = /^(?:\[[\d:]+\] )?[^:\n]{1,40}: /gm

/** Null for the other operations: a translation must not be turned back into its source's language. */
export function resolveOutputLanguage(
  { op, outputLanguage, transcript }: LlmJobPayload,
  appLocale: string,
): string | null {
  if (op !== 'enhance' && op !== 'ask') return null
  // Such a question brings its own text, like the notes to polish, which must keep their language.
  if (op === 'ask' && transcript === '' && !outputLanguage) return null
  const [appLanguage = ''] = appLocale.toLowerCase().split(/[-_]/)
  return (
    outputLanguage || detectTranscriptLanguage(transcript) || (OUTPUT_LANGUAGE_NAMES[appLanguage] ? appLanguage : null)
  )
}

export function detectTranscriptLanguage(transcript = ''): string | null {
  return detectTextLanguage(transcript.replace(SPEAKER_RE, ''))
}

export function outputLanguageRule(code: string): string {
  const name = nameOf(code)
  return `OUTPUT LANGUAGE: Write your entire answer in ${name}, even though the instructions, examples and question may be in English, unless the user's question explicitly asks for another language. Keep people's names, product names, numbers and technical terms as they are. Keep exactly as written any Markdown headings and field labels that the instructions spell out, JSON keys, and the fixed values "High", "Medium", "Low", "Not specified" and "Unassigned".`
}

export function withOutputLanguageRule(system: string | undefined, code: string): string {
  return system ? `${system}\n\n${outputLanguageRule(code)}` : outputLanguageRule(code)
}

export function outputLanguageRetryReminder(code: string, got: string): string {
  return `IMPORTANT: a previous answer to this was written in ${nameOf(got)}. That is wrong. Write the whole answer in ${nameOf(code)}, keeping as written only the headings, labels and JSON keys that the instructions spell out.`
}

/** The answer's language, when it is known and not the wanted one. */
export function answerLanguageMismatch(answer: string, code: string): string | null {
  const got = detectTextLanguage(answer.replace(FIXED_WORDS_RE, ''))
  return got === code ? null : got
}

function nameOf(code: string): string {
  return OUTPUT_LANGUAGE_NAMES[code] ?? code
}
