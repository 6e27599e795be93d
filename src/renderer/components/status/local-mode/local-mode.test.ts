/*
 * Checks, with tables, the plain functions behind the local mode display: the time left and the
 * bar of a job, the readiness line, and whether an address shows a recording. Nothing is rendered,
 * and the job functions get the current time as an argument, so no clock is involved.
 */
import { HOUR, MINUTE, SECOND } from '@shared/time/durations'
import { expect, test } from 'vitest'
import { type LocalModeFacts, localModeLine } from './local-mode-line'
import { isOnRecordingPage } from './local-work-recording'
import { localWorkEstimate, localWorkProgress } from './local-work-time'

const ALMOST = { kind: 'almost' }

// Against the estimate of 120 s, 140 s is 20 s over and within the grace of 30 s, so the bar rests
// at 95. At 151 s the job is 31 s over and both answers are null.
test.each([
  { job: {}, after: 0, estimate: { kind: 'minutes', minutes: 2 }, bar: 2 },
  { job: {}, after: MINUTE, estimate: { kind: 'minutes', minutes: 1 }, bar: 50 },
  { job: {}, after: 140 * SECOND, estimate: ALMOST, bar: 95 },
  { job: {}, after: 151 * SECOND, estimate: null, bar: null },
  { job: { percent: 42.4 }, after: 125 * SECOND, estimate: null, bar: 42 },
  { job: { percent: 5 }, after: HOUR, estimate: null, bar: 5 },
  { job: { percent: 97, estimateMs: null }, after: 0, estimate: ALMOST, bar: 97 },
  { job: { estimateMs: null }, after: 0, estimate: null, bar: null },
  { job: { state: 'waiting' as const, percent: 99 }, after: 0, estimate: null, bar: null },
])('a job of two minutes with $job, after $after ms', ({ job, after, estimate, bar }) => {
  // The start is 0, so `after` doubles as the current time. The row is spread last and replaces
  // the defaults, also with null.
  const timed = { state: 'running' as const, startedAt: 0, estimateMs: 2 * MINUTE, percent: null, ...job }
  expect([localWorkEstimate(timed, after), localWorkProgress(timed, after)]).toEqual([estimate, bar])
})

// The first row is downloading and still expected to be ready: readiness wins over a download.
test.each<[Partial<LocalModeFacts>, object]>([
  [
    { overall: 'ready', hasAccelerator: false, modelsDownloading: true },
    { kind: 'ready', accelerator: 'cpu' },
  ],
  [{ overall: 'ready' }, { kind: 'ready', accelerator: null }],
  [
    { modelsDownloading: true, downloadProgressPercent: 41.6 },
    { kind: 'downloading', percent: 42 },
  ],
  [
    { modelsDownloading: true, downloadProgressPercent: Number.NaN },
    { kind: 'downloading', percent: null },
  ],
])('the readiness line of %o', (facts, line) => {
  const unknown = { hasAccelerator: null, modelsDownloading: false, downloadProgressPercent: null }
  expect(localModeLine({ overall: 'setup-needed', ...unknown, ...facts })).toEqual(line)
})

test.each([
  ['/transcript/local/abc', true],
  ['/transcripts/local%3Aabc', true],
  ['/transcripts/local-staging:abc', true],
  ['/transcripts/abc', false],
  ['/transcripts', false],
])('%s shows the recording local:abc: %s', (path, expected) => {
  expect(isOnRecordingPage(path, 'local:abc')).toBe(expected)
})
