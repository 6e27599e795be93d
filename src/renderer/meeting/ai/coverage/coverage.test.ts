/*
 * Tests the coverage map from its pure parts up to the whole service. The first tests merge topics
 * and match them with headings; the next drives a service through a row of prepared cloud answers,
 * and its steps depend on each other because each scan sends what earlier ones left over. The last
 * one feeds the clock with times of its own, so nothing waits.
 */
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { setMeetingNotes } from '@renderer/meeting/state/notes'
import { MINUTE, SECOND } from '@shared/time/durations'
import { json } from '@test/pages/fake-cloud'
import { fakeMeetingAi } from '@test/pages/fake-meeting-ai'
import { expect, test, vi } from 'vitest'
import { readHelperModel, readScanContext } from '../meeting-context'
import { LiveAiClock } from './polling'
import { CoverageMapService } from './service'
import { computeCoveredTopics, MAX_MERGED_TOPICS, mergeCoverageTopics } from './topics'

const topicsOf = (...labels: string[]) => labels.map((label) => ({ label, covered: false }))
const labelsOf = (topics: { label: string }[]) => topics.map(({ label }) => label)

// "Q3 Budget" shares both its words with the longer label and is pushed out, and the fresh topic
// goes to the end. "budget!" has the same key as "Budget" and so keeps its position. "The plan"
// and "The budget" share only a filler word, so both stay.
test.each([
  [['Q3 Budget', 'Hiring'], ['Q3 Budget Review'], ['Hiring', 'Q3 Budget Review']],
  [['Budget', 'Hiring'], ['budget!'], ['budget!', 'Hiring']],
  [
    ['The plan', '予算'],
    ['The budget', '採用'],
    ['The plan', '予算', 'The budget', '採用'],
  ],
])('%j and then %j', (kept, fresh, merged) => {
  expect(labelsOf(mergeCoverageTopics(topicsOf(...kept), topicsOf(...fresh)))).toEqual(merged)
})

// Seventeen topics compete for sixteen places. `t0` is the oldest but covered, so it sorts first;
// `t1` is the oldest uncovered one and falls off the end.
test('of too many topics the oldest one without a heading goes', () => {
  const kept = Array.from({ length: MAX_MERGED_TOPICS }, (_, turn) => ({
    label: `t${turn}`,
    covered: turn === 0,
    lastMentionedTurn: turn,
  }))
  const merged = labelsOf(mergeCoverageTopics(kept, [{ label: 'new', covered: false, lastMentionedTurn: 99 }]))
  expect(['t0', 't1', 't2', 'new'].map((label) => merged.includes(label))).toEqual([true, false, true, true])
})

// The match runs on folded text by containment, so it needs no spaces between words: 予算 is found
// inside 来年の予算.
test('a heading covers a topic in any script, and an empty one covers nothing', () => {
  const topics = computeCoveredTopics(topicsOf('Budget', '予算', '採用'), ['', '?', 'Q3 budget review', '来年の予算'])
  expect(topics.map(({ matchedHeading }) => matchedHeading)).toEqual(['Q3 budget review', '来年の予算', undefined])
})

test('a scan sends what no answer has covered yet; a skip or a failure loses nothing', async () => {
  const ai = await fakeMeetingAi()
  const onUpdate = vi.fn()
  const service = new CoverageMapService(readHelperModel, readScanContext, onUpdate)
  // Answers are used up in this order, one for each request. A scan that sends nothing takes none.
  ai.cloud.answer(
    'POST /meetings/coverage-map',
    json({ topics: topicsOf('Railing') }),
    () => new Response('{}', { status: 429, headers: { 'Retry-After': '30' } }),
    json({}, 502),
    json({ topics: topicsOf('Footpath') }),
  )
  setMeetingNotes('# Railing')
  ai.say('A', 'one')
  // One turn is below `MIN_COVERAGE_TURNS`, so this scan ends before any request.
  expect(await service.scanNow()).toEqual([])
  ai.say('B', 'two')
  const first = await service.scanNow()
  expect(first).toMatchObject([{ label: 'Railing', covered: true }])

  // The name goes to the speaker of a turn that was scanned already. Progress is counted in
  // paragraphs, so only "three" is new afterwards.
  useMeetingStore.getState().setSpeakerName('A', 'A long name')
  ai.say('B', 'three')
  const before = Date.now()
  // `toBe` checks for the very same array: a skip does not rebuild the topics.
  expect(await service.scanNow()).toBe(first)
  // The service reads the time itself, somewhere between the two readings here, hence a lower and
  // an upper bound.
  expect(service.skippedUntil).toBeGreaterThanOrEqual(before + 30 * SECOND)
  expect(service.skippedUntil).toBeLessThanOrEqual(Date.now() + 30 * SECOND)
  expect(onUpdate).toHaveBeenLastCalledWith(first, 'idle')
  // Only `pollNow` heeds the skip; `scanNow` asks again at once and meets the 502.
  await service.scanNow()
  expect(onUpdate).toHaveBeenLastCalledWith(first, 'error', 'failed')
  expect(labelsOf(await service.scanNow())).toEqual(['Railing', 'Footpath'])
  // All turns are covered by now, so this scan adds no fifth body below.
  await service.scanNow()

  const bodies = await Promise.all(ai.cloud.requestsOf().map((request) => request.json()))
  // "three" goes out three times because neither the skip nor the failure moved the mark; only the
  // answer did.
  expect(bodies.map(({ transcriptText }) => transcriptText)).toEqual(['one\n\ntwo', 'three', 'three', 'three'])
  expect(bodies.at(-1).priorTopics).toEqual(['Railing'])
})

test('scans are due by recorded time, and a skipped one when the service said', () => {
  const clock = new LiveAiClock()
  const isDue = (minute: number, now = 0) => clock.isLiveAiRunDue(now, minute * MINUTE, 3 * MINUTE)
  // The first run is due at one minute, even with a cadence of three.
  expect([isDue(0.5), isDue(1)]).toEqual([false, true])
  clock.markLiveAiRun(MINUTE)
  expect([isDue(3.9), isDue(4)]).toEqual([false, true])
  clock.deferLiveAiRunUntil(1000)
  // A deferral replaces the cadence: nine recorded minutes are not enough one millisecond early,
  // while two suffice once the time has come, though the cadence asks for four.
  expect([isDue(9, 999), isDue(2, 1000)]).toEqual([false, true])
})
