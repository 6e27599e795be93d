/**
 * Finds what the recordings on this computer say to a question. People ask in other words than those that were said, so a
 * word also counts in its other forms, in the title and among the people of the recording, and just before or after.
 */
import type { AskAnswer } from '@bridge/namespaces/offline/ask-all'
import { listRecentContextSizes } from '@main/database/local/llm-queue'
import type { Db } from '@main/database/statements'
import { readAskedTime } from '@shared/ask/asked-time'
import { inTurn, passageBudget, selectPassages } from '@shared/ask/choose'
import { readPassageLines } from '@shared/ask/passages'
import { askTerms, cjkMatchExpression, foldText, hasTerms, isBeginning, termVariants, wordsOf } from '@shared/ask/terms'
import { isFormOf, nameForms, sameMeaning, shortForms, withoutParticiple } from '@shared/ask/word-forms'
import type { UserId } from '@shared/ids'
import { askedInMessage } from '@shared/text/prompt-template'
import {
  countMatches,
  countPassages,
  countSources,
  type FoundPassage,
  findNamed,
  findPassages,
  findRecorded,
  getPassage,
  listFirstPassages,
  listWordsFrom,
} from './passage-store'

const CANDIDATE_ROWS = 300
const ALIKE_ROWS = 100
/** "Zugesagt" for "promise". */
const SHARE_OF_ALIKE = 0.8
/** Of a time that is asked about. */
const MOST_FIRST_PASSAGES = 12
/** Of the words that are looked through for forms of one. */
const SAME_BEGINNING = 4
/** In every fourth passage. Looking up such a word takes longest, and finds too much. */
const WEIGHT_OF_COMMON = Math.log(1 + 4)
/** Of a word that is only near, in the title or among the people. */
const SHARE_AROUND = 0.6
/** "And the price?" still speaks of what was asked before. */
const MOST_WORDS_OF_FOLLOW_UP = 2
const SHARE_OF_EARLIER = 0.4
/** Weighs more than any word: "last week" is meant so. */
const SHARE_OF_TIME = 1.5
/**
 * What a passage must hold, as a share of the best one: a processor reads some fifty tokens a second before it writes the
 * first word. The first few may be a little worse.
 */
const WORTH_READING = 0.5
const FIRST_WORTH_READING = 0.25
const FIRST_PASSAGES = 3
const MOST_NARROWED = 30
const LINES_BEFORE = 1
/** An answer follows its question. */
const LINES_AFTER = 5

interface Question {
  question: string
  previousQuestion?: string | null
  llmModelId?: string | null
}

/** A word of the question. */
interface Term {
  /** For the index. Empty when nobody has said it. */
  match: string
  /** The same for other words that mean this one. */
  matchAlike: string
  /** How much of the word a text has, up to 1. */
  shareIn(said: Said): number
  /** The rarer the word, the more it tells. */
  weight: number
  /** The recordings with the word in their title, or among their people. */
  named: ReadonlySet<number>
}

interface Said {
  text: string
  words: ReadonlySet<string>
}

/** `library` is the application's own database. */
export function searchLocalAsk(db: Db, library: Db, userId: UserId, asked: Question): AskAnswer {
  const question = askedInMessage(asked.question)
  const time = readAskedTime(question, Date.now())
  const own = askTerms(time?.rest ?? question)
  const earlier = askTerms(askedInMessage(asked.previousQuestion ?? ''))
  const { words, cjk } = hasTerms(own) ? own : earlier
  const passageCount = countPassages(db)
  const lookUp = (word: string) => lookUpWord(db, userId, word, passageCount)
  const terms = [...words.map(lookUp), ...cjk.map((pair) => lookUpPair(db, pair, passageCount))]
  if (terms.length <= MOST_WORDS_OF_FOLLOW_UP) {
    const others = earlier.words.filter((word) => !words.includes(word))
    terms.push(...others.map(lookUp).map((term) => ({ ...term, weight: term.weight * SHARE_OF_EARLIER })))
  }
  const recorded = time ? findRecorded(db, userId, time.from, time.to) : []
  const found = findCandidates(db, userId, terms, recorded)
  const recordedThen = new Set(recorded)
  const isTimeNamed = time?.rest === question
  const ofOtherTimes = isTimeNamed ? found.filter(({ sourceId }) => !recordedThen.has(sourceId)) : []
  const ranked = inTurn([rank(found, terms, recordedThen), rank(ofOtherTimes, terms, recordedThen)])
  const narrowed = ranked.slice(0, MOST_NARROWED).map((passage) => narrow(db, passage, terms))
  const contextSizes = asked.llmModelId ? listRecentContextSizes(library, userId, asked.llmModelId) : []
  const budgetTokens = passageBudget(contextSizes)
  return {
    terms: [...words, ...cjk],
    passages: selectPassages(narrowed, budgetTokens).map(({ id: _id, sourceId: _source, ...passage }) => passage),
    matchedRecordings: new Set(found.map(({ recordingId }) => recordingId)).size,
    searched: countSources(db, userId),
    budgetTokens,
  }
}

function lookUpWord(db: Db, userId: UserId, word: string, passageCount: number): Term {
  const stems = withoutParticiple(word)
  const beginnings = [...termVariants(word), ...stems].filter(isBeginning)
  const alike = sameMeaning(word)
  const names = nameForms(word)
  const isName = names.length > 0 && findNamed(db, userId, names).length > 0
  const exact = new Set([word, ...shortForms(word), ...(isName ? names : [])])
  const isForm = (other: string) =>
    exact.has(other) ||
    beginnings.some((beginning) => other.startsWith(beginning)) ||
    stems.some((stem) => isFormOf(stem, other))
  const ranges = [...new Set([...exact, ...beginnings, ...alike].map((each) => each.slice(0, SAME_BEGINNING)))]
  // "Keys" is in the range of "key" already, and would count twice.
  const said = ranges
    .filter((range) => !ranges.some((other) => other !== range && range.startsWith(other)))
    .flatMap((range) => listWordsFrom(db, range))
  const forms = said.filter((each) => isForm(each.word))
  const others = said.filter((each) => !isForm(each.word) && alike.some((beginning) => each.word.startsWith(beginning)))
  const shares = new Map(forms.map((each) => [each.word, 1]))
  for (const each of others) shares.set(each.word, SHARE_OF_ALIKE)
  const named = new Set(findNamed(db, userId, [...exact, ...forms.map((each) => each.word)]))
  const passages = [...forms, ...others].reduce((sum, each) => sum + each.passages, 0)
  return {
    match: matchOf(forms, beginnings),
    matchAlike: matchOf(others, alike),
    shareIn: ({ words }) => Math.max(0, ...Array.from(words, (each) => shares.get(each) ?? 0)),
    // Somebody who was invited may never have been named.
    weight: weightOf(passages || named.size, passageCount),
    named,
  }
}

/** One phrase for all words that begin alike is much faster than one for each. No word is in two: it would count twice. */
function matchOf(found: readonly { word: string }[], beginnings: readonly string[]): string {
  const words = found.map(({ word }) => word)
  const used = beginnings.filter(
    (beginning, place) =>
      words.some((word) => word.startsWith(beginning)) &&
      !beginnings.some(
        (other, otherPlace) => beginning.startsWith(other) && (other !== beginning || otherPlace < place),
      ),
  )
  const others = words.filter((word) => !used.some((beginning) => word.startsWith(beginning)))
  return [...used.map((beginning) => `"${beginning}"*`), ...others.map((word) => `"${word}"`)].join(' OR ')
}

/** In scripts without spaces, two characters or a foreign word. */
function lookUpPair(db: Db, pair: string, passageCount: number): Term {
  const match = cjkMatchExpression([pair])
  return {
    match,
    matchAlike: '',
    shareIn: ({ text }) => Number(text.includes(pair)),
    weight: weightOf(countMatches(db, match), passageCount),
    named: new Set(),
  }
}

function weightOf(passages: number, passageCount: number): number {
  return passages > 0 ? Math.log(1 + passageCount / passages) : 0
}

function findCandidates(db: Db, userId: UserId, terms: readonly Term[], recorded: readonly number[]): FoundPassage[] {
  // Somebody who was invited, but never named, leads to no passage.
  const rare = terms.filter((term) => term.weight > WEIGHT_OF_COMMON && (term.match || term.matchAlike))
  const match = (rare.length > 0 ? rare : terms).flatMap((term) => term.match || []).join(' OR ')
  const named = [...new Set(terms.flatMap((term) => [...term.named]))]
  const preferred = recorded.length > 0 ? recorded : named
  const matchAlike = terms.flatMap((term) => term.matchAlike || []).join(' OR ')
  const found = [
    ...(match ? findPassages(db, userId, match, { limit: CANDIDATE_ROWS, preferred }) : []),
    ...(matchAlike ? findPassages(db, userId, matchAlike, { limit: ALIKE_ROWS, preferred }) : []),
  ]
  // "What did I record yesterday?" and "What is new with Priya?" name nothing that was said.
  const isFew = preferred === recorded || named.length <= MOST_FIRST_PASSAGES
  const ofEach = Math.ceil(MOST_FIRST_PASSAGES / preferred.length)
  const first = (isFew ? preferred : [])
    .slice(0, MOST_FIRST_PASSAGES)
    .flatMap((sourceId) => listFirstPassages(db, sourceId, ofEach))
  return [...new Map([...first, ...found].map((passage) => [passage.id, passage])).values()]
}

/** Best first, and among equals the newest, without those that hold much less of the question than the best. */
function rank(found: FoundPassage[], terms: readonly Term[], recorded: ReadonlySet<number>): FoundPassage[] {
  const weightOfTime = SHARE_OF_TIME * Math.max(1, ...terms.map(({ weight }) => weight))
  const held = new Map(
    found.map(({ id, text }) => {
      const said = readSaid(text)
      return [id, terms.map((term) => term.shareIn(said))]
    }),
  )
  const scoreOf = ({ id, sourceId }: FoundPassage) =>
    terms.reduce(
      (sum, { weight, named }, index) => {
        const shareOf = (passageId: number) => held.get(passageId)?.[index] ?? 0
        const near = Math.max(shareOf(id - 1), shareOf(id + 1), Number(named.has(sourceId)))
        return sum + Math.max(shareOf(id), SHARE_AROUND * near) * weight
      },
      recorded.has(sourceId) ? weightOfTime : 0,
    )
  return found
    .map((passage) => ({ passage, score: scoreOf(passage) }))
    .sort(
      (a, b) =>
        b.score - a.score || (b.passage.recordedAt ?? 0) - (a.passage.recordedAt ?? 0) || a.passage.id - b.passage.id,
    )
    .filter(({ score }, place, [best]) => {
      const share = place < FIRST_PASSAGES ? FIRST_WORTH_READING : WORTH_READING
      return score >= share * (best?.score ?? 0)
    })
    .map(({ passage }) => passage)
}

/** Only the lines around the words, so that an answer leads to the sentence and not to the minute. */
function narrow(db: Db, passage: FoundPassage, terms: readonly Term[]): FoundPassage {
  const whole = readSaid(passage.text)
  const [heaviest] = terms
    .filter((term) => term.shareIn(whole) > 0 || term.named.has(passage.sourceId))
    .sort((a, b) => b.weight - a.weight)
  if (passage.kind !== 'transcript' || !heaviest?.shareIn(whole)) return passage

  const lines = readPassageLines(getPassage(db, passage.id) ?? { text: '', lines: [] })
  const weights = lines.map(({ text }) => {
    const said = readSaid(text)
    return terms.reduce((sum, term) => sum + term.shareIn(said) * term.weight, 0)
  })
  const isTelling = (weight: number) => weight >= Math.max(...weights) / 2
  const from = Math.max(0, weights.findIndex(isTelling) - LINES_BEFORE)
  const to = weights.findLastIndex(isTelling) + LINES_AFTER + 1
  const following = to > lines.length ? readPassageLines(getPassage(db, passage.id + 1) ?? { text: '', lines: [] }) : []
  // After the last line, the translation begins again at the first.
  const lastMs = lines.at(-1)?.startMs ?? 0
  const kept = [...lines, ...following.filter(({ startMs }) => (startMs ?? 0) > lastMs)].slice(from, to)
  const speaker = kept[0]?.speaker ? '' : lines.slice(0, from).findLast((line) => line.speaker)?.speaker
  return {
    ...passage,
    text: `${speaker ? `${speaker}: ` : ''}${kept.map(({ text }) => text).join('\n')}`,
    startMs: kept[0]?.startMs ?? null,
  }
}

function readSaid(text: string): Said {
  return { text: foldText(text), words: new Set(wordsOf(text)) }
}
