/** Keeps a model from answering in the language of its English instructions. */
import { engineLanguage } from '@node/speech/language'
import type { LlmJobPayload } from '@shared/models/llm-job'

const OUTPUT_LANGUAGE_NAMES: Record<string, string> = {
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

/** Speech engines tell these from the languages above, but whoever speaks them reads those too. */
const WRITTEN_ALIKE = ['no', 'nn', 'yue']

/** Headings, labels and values that stay English in every language. */
const FIXED_WORDS_RE = /^#.*|\*\*[^*\n]+:\*\*|\b(?:Due:|Priority:|Not specified|Unassigned|High|Medium|Low)/gm
const SPEAKER_RE = /^(?:\[[\d:]+\] )?[^:\n]{1,40}: /gm

/** In this order: Japanese also uses Chinese characters. The share is of all letters. */
const SCRIPTS = [
  { language: 'ja', pattern: /[\p{Script=Hiragana}\p{Script=Katakana}]/gu, minShare: 0.1 },
  { language: 'ko', pattern: /\p{Script=Hangul}/gu, minShare: 0.25 },
  { language: 'zh', pattern: /\p{Script=Han}/gu, minShare: 0.25 },
  { language: 'hi', pattern: /\p{Script=Devanagari}/gu, minShare: 0.3 },
  { language: 'ar', pattern: /\p{Script=Arabic}/gu, minShare: 0.4, foreignLetters: /[پچژگکیےٹ]/g },
  { language: 'ru', pattern: /\p{Script=Cyrillic}/gu, minShare: 0.4, foreignLetters: /[іїєґўђјљњћџѓќъ]/g },
]

const COMMON_WORDS = {
  en: 'the and is are was were that this with for have has will would you they it of to not we be on what',
  fr: 'le la les des est et une que qui pour dans pas nous vous avec sur du au je il sont ce de un',
  de: 'der die das und ist nicht ich wir sie ein eine mit für auf den dem zu von auch wird sind es dass',
  es: 'el los las es y una que para con por pero está del muy hay se lo su la de en un no más',
  pt: 'o os as é e uma que para com não do da em um na no mas você está são de se mais foi',
  it: 'il gli è e una che per con non di della sono un la anche questo ma più del si lo ho',
  nl: 'de het een en is van dat niet ik we wij voor met op zijn ook maar dit te je er naar wordt',
  da: 'og er det at en ikke jeg vi på til med for af har som den hvad meget nogle noget efter mig skal bliver også',
  nb: 'og er det at en ikke jeg vi på til med for av har som den hva mye noen noe etter meg skal blir også å',
  sv: 'och är det att en inte jag vi på till med för av har som den vad mycket ett ska också',
  fi: 'ja on ei että se oli ovat mutta kun myös tämä me hän niin kuin jos sen meidän olla sitten',
  pl: 'i w nie się na jest że to z do ale jak czy tak dla są będzie oraz od po',
  tr: 've bir bu için ile çok daha ama değil olarak var gibi ben biz mı sonra kadar evet',
  id: 'yang dan di ini itu untuk dengan tidak dari akan kita kami saya ada ke sudah bisa juga',
}

const SAMPLE_CHARS = 8000
const MIN_LETTERS = 12
const MIN_COMMON_WORDS = 3
/** Below this share of all words, the matches are accidents of a language that is not in the table. */
const MIN_COMMON_SHARE = 0.15
const MAX_FOREIGN_SHARE = 0.01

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

function detectTranscriptLanguage(transcript = ''): string | null {
  return detectTextLanguage(transcript.replace(SPEAKER_RE, ''))
}

/**
 * The language of a recording. The text alone can't tell Marathi from Hindi or Catalan from Spanish, so there the speech
 * engine's word counts. But it says English when it has no idea, and takes a noisy English for Welsh.
 */
export function recordingLanguage(transcript: string, heardLanguage: string | undefined): string | undefined {
  const heard = engineLanguage(heardLanguage)
  const read = detectTranscriptLanguage(transcript)
  if (heard === 'auto') return read ?? undefined
  const isReadable = heard in OUTPUT_LANGUAGE_NAMES || WRITTEN_ALIKE.includes(heard)
  return read && (isReadable || read === 'en') ? read : heard
}

function outputLanguageRule(code: string): string {
  const name = nameOf(code)
  return `OUTPUT LANGUAGE: Write your entire answer in ${name}, even though the instructions, examples and question may be in English, unless the user's question explicitly asks for another language. Keep people's names, speaker labels such as "Speaker A", product names, numbers and technical terms as they are. Keep exactly as written any Markdown headings and field labels that the instructions spell out, JSON keys, and the fixed values "High", "Medium", "Low", "Not specified" and "Unassigned".`
}

export function withOutputLanguageRule(system: string | undefined, code: string): string {
  return system ? `${system}\n\n${outputLanguageRule(code)}` : outputLanguageRule(code)
}

export function outputLanguageRetryReminder(code: string, got: string): string {
  return `IMPORTANT: a previous answer to this was written in ${nameOf(got)}. That is wrong. Write the whole answer in ${nameOf(code)}, keeping as written only the headings, labels and JSON keys that the instructions spell out.`
}

/** The answer's language, when it is known and not the wanted one. An answer in Catalan looks like one in Spanish. */
export function answerLanguageMismatch(answer: string, code: string): string | null {
  const got = detectTextLanguage(answer.replace(FIXED_WORDS_RE, ''))
  const isSure = code in OUTPUT_LANGUAGE_NAMES || got === 'en'
  return got === code || !isSure ? null : got
}

function nameOf(code: string): string {
  const known = engineLanguage(code)
  const name = OUTPUT_LANGUAGE_NAMES[code] ?? (known === 'auto' ? code : undefined)
  return name ?? new Intl.DisplayNames('en', { type: 'language' }).of(known) ?? code
}

/** By its script or its most common words. Null for a text that is too short, or whose language is unknown or in doubt. */
export function detectTextLanguage(text: string | null | undefined): string | null {
  const sample = (text ?? '').slice(0, SAMPLE_CHARS).toLowerCase()
  const count = (pattern: RegExp) => sample.match(pattern)?.length ?? 0
  const letters = count(/\p{L}/gu)
  if (letters < MIN_LETTERS) return null
  const script = SCRIPTS.find(({ pattern, minShare }) => count(pattern) >= letters * minShare)
  if (!script) return detectByCommonWords(sample.match(/\p{L}+/gu) ?? [])
  return script.foreignLetters && count(script.foreignLetters) > letters * MAX_FOREIGN_SHARE ? null : script.language
}

function detectByCommonWords(words: string[]): string | null {
  const [best, second] = Object.entries(COMMON_WORDS)
    .map(([language, list]) => {
      const common = new Set(list.split(' '))
      return { language, hits: words.filter((word) => common.has(word)).length }
    })
    .sort((a, b) => b.hits - a.hits)
  const isClear = best && best.hits >= Math.max(MIN_COMMON_WORDS, words.length * MIN_COMMON_SHARE)
  return isClear && best.hits !== second?.hits ? best.language : null
}
