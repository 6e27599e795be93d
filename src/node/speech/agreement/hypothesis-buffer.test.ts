/*
 * Feeds scripted decodes to a `HypothesisBuffer` and checks which words it commits, freezes or
 * drops, and how it counts them. The drop cases first commit some words, then insert one more
 * decode and read the survivors from `newWords`. They do not flush after that insert, since
 * `flush` would empty `newWords`.
 */
import { textOf, timedWords } from '@test/fixtures/timed-words'
import { expect, test } from 'vitest'
import { MAX_SUSPICIOUS_DROP_SAMPLES } from './drop-stats'
import { HypothesisBuffer } from './hypothesis-buffer'

function bufferWith(committed: string, windowEnd?: number): HypothesisBuffer {
  const buffer = new HypothesisBuffer()
  buffer.insert(timedWords(committed), 0, windowEnd)
  // With no earlier words to agree with, `flush` commits nothing and only moves the words into the
  // tentative tail. The next call commits them from there, so a single decode is enough.
  buffer.flush()
  buffer.commitTailUnconditionally()
  return buffer
}

test('only what two decodes agree on is committed, up to the first difference', () => {
  const buffer = new HypothesisBuffer()
  buffer.insert(timedWords('hello 0-0.4 . 0.4-0.5 word 0.5-1 again 1-2'), 10)
  expect(buffer.flush()).toEqual([])
  // "again" is the same in both decodes but stays tentative, because counting stops where "world"
  // meets "word". The dots are dropped by `insert` and never compared.
  buffer.insert(timedWords('Hello, 0-0.5 ... 0.5-0.5 world 0.5-1 again 1-2'), 10)
  expect(buffer.flush()).toEqual(timedWords('Hello, 10-10.5'))
  expect([textOf(buffer.buffer), buffer.getDropStats().punctuationOnlyDropped]).toEqual(['world again', 2])
})

// biome-ignore format: a table
test.each([
  ['a phrase said again', 'i 10-10.2 think 10.2-10.6', 'i 11.5-11.7 think 11.7-12.1', 'i think', { dedupTextMatchKept: 1 }],
  ['a rapid repeat', 'yeah 10.3-10.6', 'yeah 10.75-11.05', 'yeah', { dedupDropped: 0 }],
  ['a word stamped a little early', 'hello 1-1.5', 'world 1.45-2', 'world', { freezeDropped: 0 }],
  ['a word that differs in its vowel', 'ही 5-5.2', 'है 5.2-5.5', 'है', { dedupDropped: 0 }],
  ['the last word again', 'hello 5-5.2 world 5.2-5.5', 'world 5.45-5.75 next 5.8-6.1', 'next', { dedupDropped: 1 }],
  ['the last words reworded', 'we 0-1 can 1-2 go 2-3', 'we 0-1 could 3-3.5 go 3.5-4 now 4-5', 'now', { fuzzySeamDropped: 2 }],
  ['committed audio', 'alpha 0-0.4 beta 0.4-0.8', 'gamma 0.3-0.5 beta 0.45-0.8 delta 0.9-1.3', 'delta', { freezeDropped: 2, freezeDroppedSuspicious: 0 }],
  ['the inside of a long word', 'you. 3.51-7.73', 'You 6.2-6.9 know 6.9-7.6', '', { freezeDropped: 2, freezeDroppedSuspicious: 0, dedupDropped: 0 }],
  ['an inverted word', 'covered 200-201.93', 'which 201.05-197.93', '', { freezeDropped: 1, freezeDroppedSuspicious: 0 }],
  ['speech in a frozen gap', 'alpha 0-0.4 later 30-30.4', 'lost 10-10.3 speech 10.3-10.7', '', { freezeDroppedSuspicious: 2 }],
  ['an annotation in that gap', 'alpha 0-0.4 later 30-30.4', '[ 10-10.1 NAMES] 10.1-12', '', { freezeDroppedAnnotation: 2, suspiciousSamples: [] }],
  ['speech under an absurd word', 'Silence 100-130', 'near 105-105.4 far 115-115.4', '', { freezeDropped: 2, suspiciousSamples: [{ text: 'far' }] }],
])('a decode with %s', (_, committed, decoded, survivors, stats) => {
  const buffer = bufferWith(committed)
  buffer.insert(timedWords(decoded), 0)
  expect(textOf(buffer.newWords)).toBe(survivors)
  expect(buffer.getDropStats()).toMatchObject(stats)
})

test.each([
  ['passed. 174.37-176.05', 200, 176.05],
  ['runaway 1-50', 10, 3.5],
  ['outside 900-901', 2, 2],
])('%j in a window that ends at %d freezes up to %d', (word, windowEnd, frontier) => {
  expect(bufferWith(word, windowEnd).lastCommittedTime).toBe(frontier)
})

test('every suspicious drop is counted, and the latest are kept as examples', () => {
  const buffer = bufferWith('later 90-91')
  // All 20 start before the frontier at 91 and far from the only committed word, so each is
  // suspicious. The samples keep w12 to w19.
  const lost = Array.from({ length: 20 }, (_, start) => ({ text: `w${start}`, start, end: start + 1 }))
  buffer.insert(lost, 0)
  expect(buffer.getDropStats()).toMatchObject({
    freezeDroppedSuspicious: 20,
    suspiciousSamples: lost.slice(-MAX_SUSPICIOUS_DROP_SAMPLES),
  })
})
