/** Whether a transcript really shows that a voice has a name. Models guess, and cite words that say something else. */
import { escapePattern } from '../text/escape-pattern'
import { foldAccents } from '../text/fold'
import type { Seconds } from '../time/durations'

export interface SpeakerTurn {
  /** Its place among all turns, also those that the model was not shown. */
  index: number
  at: Seconds
  label: string
  text: string
}

interface CitedEvidence {
  label: string
  name: string
  /** `self`: they introduce themselves. `addressed`: somebody calls them by name, and they answer. */
  evidence: string
  quote: string
  at: Seconds | null
}

const QUOTE_WINDOW_SEC: Seconds = 30
const ANSWER_WITHIN_TURNS = 3
const SHORTEST_NAME_WORD = 3

const INTRODUCTIONS = [
  "i am|i'm|im|my name is|my name's|this is|it's|it is",
  'ich bin|mein name ist|ich heisse|ich heiße|hier ist',
  "je suis|je m'appelle|mon nom est|c'est",
  'soy|me llamo|mi nombre es|sono|mi chiamo|eu sou|chamo-me',
  'jeg er|jeg hedder|jeg heter|jag ar|jag heter|ik ben|mijn naam is',
].join('|')
const PRONOUNS = 'he|she|they|who|his|her|their|er|sie|il|elle|el|ella|han|hun|hon'
const AFTER_AN_ABSENT_NAME = 'said|says|told|tells|thinks|thought|wants|wanted|mentioned|wrote|sent|asked'
const BEFORE_AN_ABSENT_NAME = 'about|with|from|by|told|tell|ask|asked|met|called|emailed'

/** A word of the name, or a short name as a whole, occurs in what the model was shown. */
export function nameHasEvidence(name: string, evidence: string): boolean {
  const text = plain(evidence)
  const words = plain(name)
    .split(/[\s.,'-]+/)
    .filter((word) => word.length >= SHORTEST_NAME_WORD)
  return words.length > 0
    ? words.some((word) => whole(escapePattern(word)).test(text))
    : text.includes(plain(name).trim())
}

/** Null when the quote does not hold. `isSure` is false when somebody else may have been meant. */
export function checkEvidence(cited: CitedEvidence, turns: readonly SpeakerTurn[]): { isSure: boolean } | null {
  const quoted = findQuoteTurn(cited.quote, cited.at, turns)
  if (!quoted || talksAbout(quoted.text, cited.name)) return null
  if (cited.evidence === 'self') {
    return quoted.label === cited.label && selfIntroduces(quoted.text, cited.name) ? { isSure: true } : null
  }
  if (cited.evidence !== 'addressed' || quoted.label === cited.label) return null
  const answers = turns.filter(
    ({ index, label }) => index > quoted.index && index <= quoted.index + ANSWER_WITHIN_TURNS && label !== quoted.label,
  )
  if (!answers.some(({ label }) => label === cited.label)) return null
  return { isSure: answers[0]?.label === cited.label && answers[0].index === quoted.index + 1 }
}

/** The turn that holds most of the quote's words, looked for near the cited time first. */
function findQuoteTurn(quote: string, at: Seconds | null, turns: readonly SpeakerTurn[]): SpeakerTurn | null {
  const quoted = wordsOf(quote)
  if (quoted.length === 0) return null
  const distance = (turn: SpeakerTurn) => (at === null ? 0 : Math.abs(turn.at - at))
  const bestOf = (group: readonly SpeakerTurn[], least: number) => {
    let best: { turn: SpeakerTurn; score: number } | null = null
    for (const turn of group) {
      const spoken = new Set(wordsOf(turn.text))
      const score = quoted.filter((word) => spoken.has(word)).length / quoted.length
      const isCloser = best && score > 0 && score === best.score && distance(turn) < distance(best.turn)
      if (!best || score > best.score || isCloser) best = { turn, score }
    }
    return best && best.score >= least ? best.turn : null
  }
  const near = at === null ? [] : turns.filter((turn) => distance(turn) <= QUOTE_WINDOW_SEC)
  return bestOf(near, 0.6) ?? bestOf(turns, 0.8)
}

/** "Priya's samples" and "I told Priya" are about somebody who does not answer. */
function talksAbout(text: string, name: string): boolean {
  const word = oneOf(name)
  return whole(`${word}(?:'s|\\s+(?:${AFTER_AN_ABSENT_NAME}))|(?:${BEFORE_AN_ABSENT_NAME})\\s+${word}`).test(
    plain(text),
  )
}

/** "This is Priya", but not "This is Priya, she will help". */
function selfIntroduces(text: string, name: string): boolean {
  const word = oneOf(name)
  const spoken = plain(text)
  return (
    whole(`(?:${INTRODUCTIONS})[\\s,]+${word}`).test(spoken) &&
    !whole(`${word}[\\s,]+(?:and\\s+)?(?:${PRONOUNS})`).test(spoken)
  )
}

function wordsOf(text: string): string[] {
  return plain(text).match(/[\p{L}\p{N}]+/gu) ?? []
}

function plain(text: string): string {
  return foldAccents(text).replaceAll('’', "'")
}

/** Matches any word of the name. */
function oneOf(name: string): string {
  return `(?:${wordsOf(name).map(escapePattern).join('|')})`
}

/** Not inside a longer word, in any script. */
function whole(pattern: string): RegExp {
  return new RegExp(`(?<!\\p{L})(?:${pattern})(?!\\p{L})`, 'u')
}
