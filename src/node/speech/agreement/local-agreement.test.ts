/*
 * Drives a `LocalAgreementProcessor` with scripted decodes in place of a speech engine, and checks
 * the committed transcript, its times and the length of the audio window. One helper replays a
 * fixed list of decodes over audio that is appended at once. The other adds a second of audio
 * before each iteration and asks a callback what the current window contains, so that trimming
 * shows. The samples themselves are mostly zeros, because the scripted decoders look at no more
 * than their number.
 */
import { textOf, timedWords } from '@test/fixtures/timed-words'
import { expect, test } from 'vitest'
import { SAMPLING_RATE } from '../window-wav'
import { type DecodeOutput, LocalAgreementProcessor, MAX_UNCOMMITTED_LAG_SEC } from './local-agreement'
import type { AgreementWord } from './seams'

const secondsOfAudio = (seconds: number) => new Int16Array(seconds * SAMPLING_RATE)

/** Runs one iteration for each decode but the last, which is the final one. */
async function runDecodes(decodes: (string | Error)[], { windowSec = 8, startTimeOffsetSec = 0 } = {}) {
  // The loop below ends only because each decode takes an entry from this copy; an iteration that
  // decoded nothing would repeat forever.
  const left = [...decodes]
  const decode = async () => {
    const next = left.shift() ?? ''
    if (next instanceof Error) throw next
    return { words: timedWords(next), segmentEndTimes: [] }
  }
  const processor = new LocalAgreementProcessor(decode, { startTimeOffsetSec })
  processor.appendAudio(secondsOfAudio(windowSec))
  while (left.length > 1) await processor.processIter()
  return { processor, ...(await processor.finish()) }
}

/** Feeds `seconds` of audio, a second at a time. `hear` gets the window in session time. */
async function listen(seconds: number, hear: (start: number, end: number) => DecodeOutput) {
  let longestWindow = 0
  // The callback reads `processor` to learn where the window starts now, as trims move it. That
  // works because it first runs after the assignment. The type is written out since TypeScript
  // cannot infer it from an initializer that refers to itself.
  const processor: LocalAgreementProcessor = new LocalAgreementProcessor(async (pcm) => {
    const [offset, length] = [processor.bufferTimeOffset, pcm.length / SAMPLING_RATE]
    longestWindow = Math.max(longestWindow, length)
    const { words, segmentEndTimes } = hear(offset, offset + length)
    // The processor expects times relative to the window: in one that starts at 12, a word at
    // 15-16 is returned as 3-4.
    return {
      words: words.map(({ text, start, end }) => ({ text, start: start - offset, end: end - offset })),
      segmentEndTimes: segmentEndTimes.map((time) => time - offset),
    }
  })
  for (let second = 0; second < seconds; second++) {
    processor.appendAudio(secondsOfAudio(1))
    await processor.processIter()
  }
  // `finish` is not called, so words that only the last decode heard are still tentative.
  return { processor, longestWindow }
}

function wordEachSecond(from: number, to: number, label = 'w'): AgreementWord[] {
  // Only words that lie wholly inside the window are heard: from 2.5 to 5.2 gives those that start
  // at 3 and 4.
  const first = Math.ceil(from)
  const starts = Array.from({ length: Math.max(0, Math.floor(to) - first) }, (_, index) => first + index)
  return starts.map((start) => ({ text: `${label}${start}`, start, end: start + 1 }))
}

test.each([
  ['a break every five seconds', (time: number) => time % 5 === 0, 12],
  ['no break at all', () => false, 23],
])('speech with %s is committed whole, from a window that stays short', async (_, isBreak, limit) => {
  const { processor, longestWindow } = await listen(300, (start, end) => {
    const words = wordEachSecond(start, end)
    return { words, segmentEndTimes: words.map((word) => word.end).filter(isBreak) }
  })
  // The word at 299-300 is missing because only the last decode heard it. The one before it was
  // heard twice.
  expect(processor.getCommitted()).toEqual(wordEachSecond(0, 299))
  expect(longestWindow).toBeLessThanOrEqual(limit)
  expect(processor.getDropStats()).toMatchObject({ ageForceCommitted: 0, freezeDroppedSuspicious: 0 })
  // The prompt must end with the word just before the window, so it repeats nothing that the
  // window still contains.
  expect(processor.buildPrompt()).toMatch(new RegExp(`^[\\w ]{150,200} w${processor.bufferTimeOffset - 1}$`))
})

test.each([
  ['late', 0.6],
  ['early', -0.6],
])('no word is lost or doubled at a trim when every other decode stamps its words %s', async (_, drift) => {
  const spoken = wordEachSecond(0, 200).map(({ text, start, end }) => ({ text, start: start / 2, end: end / 2 }))
  const { processor } = await listen(100, (from, to) => {
    // `to % 2` is 1 for windows that end on an odd second and 0 for the others, so neighbouring
    // decodes disagree by 0.6 seconds. Times are clamped to the window: in one from 0 to 5, a late
    // word at 4.5-5 shrinks to nothing at 5.
    const stamp = (time: number) => Math.min(to, Math.max(from, time + (to % 2) * drift))
    const words = spoken
      .filter(({ start, end }) => end > from && start < to)
      .map(({ text, start, end }) => ({ text, start: stamp(start), end: stamp(end) }))
    return { words, segmentEndTimes: words.map(({ end }) => end) }
  })
  // Commits the tail that has not been agreed on yet. Only the text is compared, since the drift
  // may remain in the times.
  await processor.finish()
  expect(textOf(processor.getCommitted())).toBe(textOf(spoken))
})

test('silence is trimmed away, and the speech after it keeps its times', async () => {
  const { processor, longestWindow } = await listen(63, (start, end) => ({
    words: wordEachSecond(Math.max(60, start), end),
    segmentEndTimes: [],
  }))
  expect(processor.getCommitted()).toEqual(wordEachSecond(60, 62))
  expect(longestWindow).toBeLessThan(8)
})

test('words on which no two decodes agree are committed for their age', async () => {
  // The window's end is part of each word's text, so no word reads the same in two decodes.
  const { processor, longestWindow } = await listen(60, (start, end) => ({
    words: wordEachSecond(start, end, `take${end}-`),
    segmentEndTimes: [],
  }))
  // With one word a second, the words older than the allowed lag number as many as the seconds
  // before it. Both counts being equal shows that age alone committed them.
  const due = 60 - MAX_UNCOMMITTED_LAG_SEC
  expect([processor.getCommitted().length, processor.getDropStats().ageForceCommitted]).toEqual([due, due])
  expect(longestWindow).toBeLessThan(30)
})

// biome-ignore format: a table
test.each([
  ['earlier, over the next words', 'That 1-1.6 is 1.6-2', 'That 0.5-0.8 is 0.8-1 not 1-1.4 a 1.4-1.6 number 2-3', 'That is not a number'],
  ['earlier, when there is only one', 'The 1-1.6', 'The 0.5-0.9 echo 0.9-1.4 test 1.4-2', 'The echo test'],
  ['at the start of the pause before them', 'Had 3-3.3 he 3.3-3.5 married 3.5-4', 'Had 1-1.3 he 1.3-1.5 married 1.5-2 a 2-2.6 woman 2.6-3.3 he 3.3-3.5 might 3.5-4', 'Had he married a woman he might'],
  ['later, past the frontier', 'That 1-1.2 is 1.2-1.4', 'That 2-2.2 is 2.2-2.4 it 2.4-3', 'That is it'],
  ['in place, and said again', 'so 0-1 I 1-1.2 think 1.2-1.5', 'so 0-1 I 1-1.2 think 1.2-1.5 I 1.7-1.9 think 1.9-2.2', 'so I think I think'],
  ['in place, and said again at once', 'clubs 0-1 five 1-1.3', 'clubs 0-1 five 1-1.3 five 1.3-1.8', 'clubs five five'],
  ['earlier, and said again', 'so 1-2 no 2-2.2 no 2.2-2.4', 'so 1-1.5 no 1.5-1.7 no 1.7-2 no 2.6-2.8', 'so no no no'],
])('committed words that a later decode stamps %s', async (_, first, later, transcript) => {
  // The first pair commits the opening words, and the second pair hears the same audio with other
  // stamps. In the first row, "not" at 1-1.4 lies inside the committed "That" at 1-1.6, so by time
  // alone it would be lost.
  const { processor } = await runDecodes([first, first, later, later])
  const words = processor.getCommitted()
  expect(textOf(words)).toBe(transcript)
  expect(words).toEqual(words.toSorted((a, b) => a.start - b.start))
})

test('words that were stamped at the start of a pause are not committed again where they were spoken', async () => {
  const first = 'Had 5-5.3 he 5.3-5.5 married 5.5-6'
  const early = 'Had 2-2.3 he 2.3-2.5 married 2.5-3 a 3-3.2 woman 3.2-3.8 he 3.8-4 might 4-4.3 have 4.3-4.6 met 4.6-5'
  const right = `${first} a 6-6.2 woman 6.2-6.8 he 6.8-7 might 7-7.3 have 7.3-7.6 met 7.6-8 once 8-8.5`
  // The middle pair puts six further words at 3-5, inside the pause. The last pair moves them to
  // 6-8, where they could pass for new speech; only "once" is new.
  const { processor } = await runDecodes([first, first, early, early, right, right], { windowSec: 10 })
  expect(textOf(processor.getCommitted())).toBe('Had he married a woman he might have met once')
})

test.each([
  { joined: '我们，去公园吧。 2-6', spoken: '今天 我们 去公园吧。' },
  { joined: '今天我们去公园吧。 0.3-6', spoken: '今天 我们 去公园吧。' },
  { joined: '今天我们。 0-4', spoken: '今天 我们' },
  { joined: '今天天气 0-2.3 我们去 2.3-5', spoken: '今天 我们 去' },
  { first: 'AIは便利 0-2', joined: 'AIは便利、今日は晴れ。 0-5', spoken: 'AIは便利 今日は晴れ。' },
])('of the clauses that whisper joins in "$joined", only the new ones are committed', async (decodes) => {
  // The spaces in `spoken` show where one committed word ends and the next begins. Punctuation
  // between two joined clauses belongs to neither.
  const { first = '今天 0-2 我们 2-4', joined, spoken } = decodes
  const { processor } = await runDecodes([first, first, joined, joined])
  expect(textOf(processor.getCommitted())).toBe(spoken)
})

test('a word that one decode stamps at the end of its window freezes nothing that was spoken before', async () => {
  // If "of" kept its later stamp of 7.8-8, the frontier would move to 8 and freeze "our", which
  // starts at 0.8. It is committed at 0.4-0.8 instead, as first heard.
  const whole = 'All 0-0.4 of 0.4-0.8 our 0.8-1.2 people 1.2-2 are 2-2.4'
  const { processor } = await runDecodes(['All 0-0.4 of 0.4-0.8', 'All 0-0.4 of 7.8-8', whole, whole])
  expect(textOf(processor.getCommitted())).toBe('All of our people are')
})

test('the final decode commits all that it hears, except punctuation and a runaway repeat', async () => {
  // "well" and "so" differ at the first word, so nothing is agreed on and the whole result comes
  // from the final decode. Four of its six repeats stay.
  const loop = 'no 1-2 no 2-3 no 3-4 no 4-5 no 5-6 no 6-7'
  const { committed, processor } = await runDecodes([`well 0-1 ${loop}`, `so 0-1 ${loop} done 7-8 . 8-8`])
  expect([textOf(committed), processor.getDropStats().runawayDropped]).toEqual(['so no no no no done', 2])
})

test('when the final decode fails, the tentative words are committed, on the timeline of the session', async () => {
  const failure = new Error('the engine died')
  const result = await runDecodes(['drone 5-25', failure], { windowSec: 30, startTimeOffsetSec: 42 })
  expect(result).toMatchObject({ committed: timedWords('drone 47-67'), finalDecodeError: failure })
  // The word starts at 42 + 5 = 47, and the frontier advances at most 2.5 seconds past that,
  // although the word ends at 67.
  expect(result.processor.frozenFrontierSec).toBe(49.5)
})

test('audio that arrives during a decode is neither part of it nor trimmed', async () => {
  const lengths: number[] = []
  const processor: LocalAgreementProcessor = new LocalAgreementProcessor(async (pcm) => {
    // The fill is 1, then 2, while the first ten seconds are zeros. Counting the samples above
    // zero therefore shows whether any audio that came during a decode was cut.
    processor.appendAudio(secondsOfAudio(10).fill(lengths.length + 1))
    lengths.push(pcm.length / SAMPLING_RATE)
    return { words: [], segmentEndTimes: [] }
  })
  processor.appendAudio(secondsOfAudio(10))
  await processor.processIter()
  await processor.processIter()
  expect(lengths).toEqual([10, 20])
  expect(processor.audioBuffer.filter((sample) => sample > 0)).toHaveLength(20 * SAMPLING_RATE)
  expect(processor.heardNothingTrimmedSec).toBeGreaterThan(0)
})
