import type { Seconds } from '@shared/time/durations'
import { isNonSpeechAnnotationWord } from '../words/word-rules'
import {
  addDropStats,
  type DropStats,
  emptyDropStats,
  MAX_SEAM_DEDUP_SAMPLES,
  MAX_SUSPICIOUS_DROP_SAMPLES,
} from './drop-stats'
import { findFuzzySeamOverlap } from './fuzzy-seam'
import {
  type AgreementWord,
  countEqualWords,
  isPunctuationOnlyToken,
  isSeamDuplicate,
  isStartDeltaDuplicate,
  MAX_REDECODE_DRIFT_SEC,
  measureSeamNgram,
  type SeamNgramMeasure,
  spanOf,
} from './seams'

/** So that one word stretched over a silence does not freeze the speech behind it. */
const MAX_FROZEN_FRONTIER_ADVANCE_SEC: Seconds = 2.5
const FREEZE_OVERLAP_SLACK_SEC: Seconds = 0.1
const DROP_COVERAGE_TOLERANCE_SEC = MAX_REDECODE_DRIFT_SEC
const MAX_CREDIBLE_COMMITTED_SPAN_SEC: Seconds = 10

const MAX_SEAM_NGRAM = 5

/**
 * Commits the words on which two decodes in a row agree. A committed word is frozen: its audio never becomes text
 * again. All times in here are on the session's timeline.
 */
export class HypothesisBuffer {
  /** The committed words that still lie in the audio window. */
  committedInBuffer: readonly AgreementWord[] = []
  /** The tentative tail. */
  buffer: readonly AgreementWord[] = []
  /** What the latest `insert` left for `flush`. */
  newWords: readonly AgreementWord[] = []
  /** The frontier: audio before it is frozen. */
  lastCommittedTime: Seconds = -1
  lastCommittedWord: string | null = null
  decodeWindowEndAbs: Seconds = Infinity
  readonly #stats = emptyDropStats()

  /**
   * Takes the words of one decode, whose window starts at `offset`. With `isPastSeam` the decode heard the committed
   * words before these, so a repetition of them was really spoken.
   */
  insert(decoded: readonly AgreementWord[], offset: Seconds, windowEnd?: Seconds, { isPastSeam = false } = {}): void {
    if (windowEnd !== undefined) this.decodeWindowEndAbs = windowEnd
    const words: AgreementWord[] = []
    const survivors: AgreementWord[] = []
    for (const { text, start, end } of decoded) {
      const word = { text, start: start + offset, end: end + offset }
      const isFrozen = this.#isFrozen(word)
      if (isPunctuationOnlyToken(text) && !(isFrozen && isNonSpeechAnnotationWord(text))) {
        this.#stats.punctuationOnlyDropped++
        continue
      }
      words.push(word)
      if (isFrozen) this.#recordFreezeDrop(word)
      else survivors.push(word)
    }
    this.newWords = isPastSeam ? survivors : this.#withoutSeam(survivors, words)
  }

  /** Commits what the last two decodes agree on, as the later one has it: that one heard more of what follows. */
  flush(): AgreementWord[] {
    const [earlier, later] = [this.buffer, this.newWords]
    const agreed = countEqualWords(later, earlier)
    this.buffer = later.map((word, at) => (at < agreed ? stampedAsBefore(word, earlier[at]) : word))
    this.newWords = []
    return this.#commit(agreed)
  }

  /** Commits the tentative words up to the first that ends after `time`, without agreement. */
  commitTailUpTo(time: Seconds): AgreementWord[] {
    const firstYoung = this.buffer.findIndex(({ end }) => end > time)
    return this.#commit(firstYoung === -1 ? this.buffer.length : firstYoung)
  }

  commitTailUnconditionally(): AgreementWord[] {
    return this.#commit(this.buffer.length)
  }

  /** Forgets the committed words that ended before the window's new start. */
  popCommitted(windowStart: Seconds): void {
    this.committedInBuffer = this.committedInBuffer.filter(({ end }) => end >= windowStart)
  }

  /** A positive margin widens each committed word; a negative one shrinks it, at most to its middle. */
  isCoveredByCommitted(from: Seconds, to: Seconds, margin: Seconds, maxCredibleSpanSec: Seconds = Infinity): boolean {
    const candidate = spanOf({ start: from, end: to })
    return this.committedInBuffer.some((word) => {
      const { start, end: stampedEnd } = spanOf(word)
      const end = Math.min(stampedEnd, start + maxCredibleSpanSec)
      const reach = Math.max(margin, (start - end) / 2)
      return start - reach < candidate.end && end + reach > candidate.start
    })
  }

  getDropStats(): DropStats {
    return addDropStats(this.#stats, {})
  }

  #commit(count: number): AgreementWord[] {
    const words = this.buffer.slice(0, count)
    const last = words.at(-1)
    if (!last) return words
    this.buffer = this.buffer.slice(count)
    this.committedInBuffer = [...this.committedInBuffer, ...words]
    this.lastCommittedWord = last.text
    this.lastCommittedTime = Math.min(last.end, last.start + MAX_FROZEN_FRONTIER_ADVANCE_SEC, this.decodeWindowEndAbs)
    return words
  }

  /** The frontier can lie inside a long word, so the committed words are asked too. */
  #isFrozen({ start, end }: AgreementWord): boolean {
    return (
      start <= this.lastCommittedTime - FREEZE_OVERLAP_SLACK_SEC ||
      this.isCoveredByCommitted(start, end, -FREEZE_OVERLAP_SLACK_SEC)
    )
  }

  #recordFreezeDrop(word: AgreementWord): void {
    const stats = this.#stats
    stats.freezeDropped++
    if (isNonSpeechAnnotationWord(word.text)) {
      stats.freezeDroppedAnnotation++
      return
    }
    if (this.isCoveredByCommitted(word.start, word.end, DROP_COVERAGE_TOLERANCE_SEC, MAX_CREDIBLE_COMMITTED_SPAN_SEC)) {
      return
    }
    stats.freezeDroppedSuspicious++
    stats.suspiciousSamples.push({ ...word, lastCommittedTime: this.lastCommittedTime })
    if (stats.suspiciousSamples.length > MAX_SUSPICIOUS_DROP_SAMPLES) stats.suspiciousSamples.shift()
  }

  #withoutSeam(survivors: AgreementWord[], decoded: AgreementWord[]): AgreementWord[] {
    const head = survivors.slice(this.#countSeamDuplicates(survivors))
    const preceding = head[0] ? decoded.slice(0, decoded.indexOf(head[0])) : decoded
    const overlap = findFuzzySeamOverlap(this.committedInBuffer, preceding, head)
    this.#stats.fuzzySeamDropped += overlap
    return head.slice(overlap)
  }

  /** How many of the first words are the last committed ones again. The longest match decides. */
  #countSeamDuplicates(words: AgreementWord[]): number {
    for (let n = Math.min(MAX_SEAM_NGRAM, words.length, this.committedInBuffer.length); n > 0; n--) {
      const [candidate, committed] = [words.slice(0, n), this.committedInBuffer.slice(-n)]
      if (countEqualWords(candidate, committed) < n) continue
      const measure = measureSeamNgram(candidate, committed)
      const isDuplicate = isSeamDuplicate(measure)
      this.#recordSeamSample(candidate, measure, isDuplicate)
      return isDuplicate ? n : 0
    }
    return 0
  }

  #recordSeamSample(candidate: AgreementWord[], measure: SeamNgramMeasure, isDuplicate: boolean): void {
    const stats = this.#stats
    const { n, meanStartDeltaSec, maxStartDeltaSec, overlapFraction } = measure
    const otherPredicateDisagreed = isStartDeltaDuplicate(measure) !== isDuplicate
    if (isDuplicate) {
      stats.dedupDropped += n
      if (measure.gapAfterCommittedSec > 0) stats.dedupDroppedSuspicious += n
      if (maxStartDeltaSec > MAX_REDECODE_DRIFT_SEC) stats.dedupMaxDeltaExceeded++
    } else stats.dedupTextMatchKept++
    if (otherPredicateDisagreed) stats[isDuplicate ? 'dedupOtherPredicateWouldKeep' : 'dedupOtherPredicateWouldCut']++

    if (stats.dedupSamples.length >= MAX_SEAM_DEDUP_SAMPLES) return
    stats.dedupSamples.push({
      outcome: isDuplicate ? 'cut' : 'kept',
      text: candidate.map(({ text }) => text).join(' '),
      n,
      meanStartDeltaSec,
      maxStartDeltaSec,
      overlapFraction,
      otherPredicateDisagreed,
    })
  }
}

/**
 * Whisper sometimes stamps the last words of a window all at its end. Committed there, they would freeze the words that
 * were spoken meanwhile.
 */
function stampedAsBefore(word: AgreementWord, earlier: AgreementWord = word): AgreementWord {
  return word.end - earlier.end > MAX_REDECODE_DRIFT_SEC ? { ...earlier, text: word.text } : word
}
