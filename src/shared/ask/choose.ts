/** Which passages a question is answered from, on this computer and in the service. */
import type { Milliseconds } from '../time/durations'
import type { Passage } from './passages'
import { type AskTerms, CHARS_PER_TOKEN, estimateTokens, passageCoverage } from './terms'

/** A passage with the recording that it is of. */
export interface AskPassage {
  /** `local:` and the staging id, or the id in the account. */
  recordingId: string
  origin: 'local' | 'cloud-cache'
  title: string | null
  recordedAt: number | null
  kind: Passage['kind']
  startMs: Milliseconds | null
  text: string
}

const MAX_PASSAGES = 12
/** So that one long recording does not hide the others. */
const MAX_PER_RECORDING = 5
/** Weighs more than a word: "last week" is meant so. */
const SHARE_OF_TIME = 1.5
/** The line above each passage, with its number, title, date and time. */
const PASSAGE_HEADER_TOKENS = 30

export const DEFAULT_BUDGET_TOKENS = 2500
export const MIN_BUDGET_TOKENS = 1000
/** A processor reads some fifty tokens a second, and the first word comes after all of them. */
const MAX_BUDGET_TOKENS = 4000
/** For the instructions, the conversation so far and the answer. */
const RESERVED_TOKENS = 1500

/** What is left for passages of the smallest context that the model had lately. */
export function passageBudget(contextSizes: readonly number[]): number {
  if (contextSizes.length === 0) return DEFAULT_BUDGET_TOKENS
  return Math.min(MAX_BUDGET_TOKENS, Math.max(MIN_BUDGET_TOKENS, Math.min(...contextSizes) - RESERVED_TOKENS))
}

/** The passages that hold any of the terms or are of the time that was asked about, those with most of it first. */
export function rankPassages<Found extends Pick<AskPassage, 'title' | 'text'>>(
  found: readonly Found[],
  terms: AskTerms,
  isOfTime: (passage: Found) => boolean = () => false,
): Found[] {
  const scoreOf = (passage: Found) =>
    passageCoverage(`${passage.title ?? ''}\n${passage.text}`, terms) + (isOfTime(passage) ? SHARE_OF_TIME : 0)
  return found
    .map((passage) => ({ passage, score: scoreOf(passage) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ passage }) => passage)
}

/** As many as fit, and of no recording too many. */
export function selectPassages<Found extends Pick<AskPassage, 'recordingId' | 'text'>>(
  ranked: readonly Found[],
  budgetTokens: number,
): Found[] {
  const isOneRecording = new Set(ranked.map(({ recordingId }) => recordingId)).size <= 1
  const mostOfEach = isOneRecording ? MAX_PASSAGES : MAX_PER_RECORDING
  const taken = new Map<string, number>()
  const chosen: Found[] = []
  let left = budgetTokens
  for (const passage of ranked) {
    if (chosen.length === MAX_PASSAGES) break
    const ofRecording = taken.get(passage.recordingId) ?? 0
    const cost = estimateTokens(passage.text) + PASSAGE_HEADER_TOKENS
    // A shorter one may still fit.
    if (ofRecording === mostOfEach || cost > left) continue
    left -= cost
    taken.set(passage.recordingId, ofRecording + 1)
    chosen.push(passage)
  }
  return chosen
}

interface ChooseOptions {
  budgetTokens?: number
  /** Whether a passage is of the time that was asked about. */
  isOfTime?: (passage: AskPassage) => boolean
  /** That time may also be one that people spoke of at another. */
  isTimeNamed?: boolean
}

/**
 * What to read of these recordings. "Summarise these" and "What happened yesterday?" name nothing that was said: then what
 * was written about them, and their beginnings.
 */
export function choosePassages(
  recordings: readonly AskPassage[][],
  terms: AskTerms,
  { budgetTokens = DEFAULT_BUDGET_TOKENS, isOfTime, isTimeNamed = false }: ChooseOptions = {},
): AskPassage[] {
  const isSaid = ({ kind }: AskPassage) => Number(kind === 'transcript')
  const beginnings = inTurn(recordings.map((passages) => passages.toSorted((a, b) => isSaid(a) - isSaid(b))))
  const ranked = rankPassages(isOfTime ? beginnings : recordings.flat(), terms, isOfTime)
  const ofOtherTimes = isTimeNamed ? ranked.filter((passage) => !isOfTime?.(passage)) : []
  return selectPassages(ranked.length > 0 ? inTurn([ranked, ofOtherTimes]) : beginnings, budgetTokens)
}

/** The first of each list, then the second of each, and none twice. */
export function inTurn<Item>(lists: readonly (readonly Item[])[]): Item[] {
  const longest = Math.max(0, ...lists.map(({ length }) => length))
  const rounds = Array.from({ length: longest }, (_, place) => lists.flatMap((list) => list.slice(place, place + 1)))
  return [...new Set(rounds.flat())]
}

const FULL_STUFFING_BUDGET = 20_000
const MOST_READ_WHOLE = 5
/** Spoken words, as a model counts them. */
const TOKENS_PER_SECOND = 3.3

interface ContextBudget {
  estimated: number
  canUseFullStuffing: boolean
  /** Read from start to end, or searched for passages. */
  effectiveMode: 'full' | 'retrieval'
  /** Of what can be read from start to end. */
  percentage: number
}

/** Whether a model can read these recordings whole. */
export function contextBudget(recordings: readonly { charCount?: number; duration?: number }[]): ContextBudget {
  const estimated = recordings.reduce(
    (sum, { charCount, duration = 0 }) =>
      sum + (charCount ? charCount / CHARS_PER_TOKEN : duration * TOKENS_PER_SECOND),
    0,
  )
  const canUseFullStuffing = recordings.length <= MOST_READ_WHOLE && estimated <= FULL_STUFFING_BUDGET
  return {
    estimated: Math.round(estimated),
    canUseFullStuffing,
    effectiveMode: canUseFullStuffing ? 'full' : 'retrieval',
    percentage: Math.min(100, (estimated / FULL_STUFFING_BUDGET) * 100),
  }
}
