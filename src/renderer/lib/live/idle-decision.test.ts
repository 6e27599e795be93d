/*
 * Starts from one meeting that was abandoned for half an hour and changes at most one field per
 * case, so a differing result can be traced to that field. The dialog's figures are checked apart,
 * since they depend on the two thresholds alone.
 */
import { MINUTE } from '@shared/time/durations'
import { expect, test } from 'vitest'
import { decideMeetingIdle, type IdleInput, idleDialogMinutes } from './idle-decision'

const NOW = 30 * MINUTE
/**
 * Last activity at 0 makes 1800 idle seconds, past both thresholds. Audible sound at NOW keeps the
 * cause at "quiet" in the table below.
 */
const ABANDONED: IdleInput = {
  nowMs: NOW,
  lastTranscriptAtMs: 0,
  lastMicSpeechAtMs: 0,
  lastLoudAudioAtMs: 0,
  lastAudiblePcmAtMs: NOW,
  engine: 'cloud',
  warningSec: 300,
  autopauseSec: 600,
}

test.each<[string, Partial<IdleInput>, number, boolean, boolean]>([
  ['an abandoned meeting', {}, 1800, true, true],
  ['words just under the threshold', { lastTranscriptAtMs: NOW - 5 * MINUTE + 1 }, 299, false, false],
  ['speech at the threshold', { lastMicSpeechAtMs: NOW - 5 * MINUTE }, 300, true, false],
  ['sound in the future', { lastLoudAudioAtMs: NOW + MINUTE }, 0, false, false],
  ['on this computer', { engine: 'local' }, 1800, false, false],
  ['warning turned off', { warningSec: 0 }, 1800, false, true],
  ['pause turned off', { autopauseSec: 0 }, 1800, true, false],
])('%s', (_name, change, idleSec, warning, autoPause) => {
  expect(decideMeetingIdle({ ...ABANDONED, ...change })).toEqual({ idleSec, warning, autoPause, cause: 'quiet' })
})

test('digital silence is told apart from a quiet room', () => {
  expect(decideMeetingIdle({ ...ABANDONED, lastAudiblePcmAtMs: NOW - MINUTE }).cause).toBe('no-sound')
})

// Pausing before warning gives 600 - 900 = -300 s, which is raised to 1 minute. So are 10 s, which
// round to 0.
test.each([
  [600, 900, [10, 15, 5]],
  [900, 600, [15, 10, 1]],
  [10, 20, [1, 1, 1]],
])('the dialog for %i s and %i s', (warningSec, autopauseSec, [warningMin, pauseMin, pauseInMin]) => {
  expect(idleDialogMinutes({ warningSec, autopauseSec })).toEqual({ warningMin, pauseMin, pauseInMin })
})
