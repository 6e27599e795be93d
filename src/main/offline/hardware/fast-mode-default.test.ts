/*
 * Follows one stored pace through several recordings and checks at which point it begins to decide
 * the default mode.
 */
import { getSetting, setSetting } from '@main/database/settings'
import { recordLocalPace } from '@main/offline/activity/pace'
import { minutesPerAudioHour, parseLocalPace } from '@shared/models/local-pace'
import { openTestDatabase } from '@test/fixtures/database'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, test } from 'vitest'
import { computeFastModeDefault } from './fast-mode-default'

test('the pace adds up, and decides between Fast and Quality once it covers enough audio', () => {
  installFakeShell()
  openTestDatabase()
  setSetting('local_transcribe_pace', '{"audioSec":5,"workSec":0}')
  recordLocalPace({ audioSec: 30, workMs: 5000 })
  recordLocalPace({ workMs: 5000 })
  expect(computeFastModeDefault(false)).toEqual({ fastMode: true, reason: 'not-capable' })
  // No active backend is stored yet, so a build for a graphics card counts as running on one.
  expect(computeFastModeDefault(true).reason).toBe('graphics-card')

  recordLocalPace({ audioSec: 570, workMs: 145_000 })
  const pace = parseLocalPace(getSetting('local_transcribe_pace'))
  // Two samples are expected after three calls, of which two carry `audioSec`.
  expect([pace?.samples, minutesPerAudioHour(pace)]).toEqual([2, 15])
  // Now `whisperOnGraphicsCard(true)` is false, so the measured speed has to decide.
  setSetting('whisper_backend_active', 'cpu')
  expect(computeFastModeDefault(true)).toEqual({ fastMode: false, reason: 'measured-speed' })
})
