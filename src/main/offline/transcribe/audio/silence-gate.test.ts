/*
 * Plays one-second frames through the gate, handing the state from each decision to the next
 * frame, and checks the reasons, the counters and the capped threshold.
 */
import { expect, test } from 'vitest'
import {
  createSilenceGateState,
  describeSilenceGate,
  evaluateDecodeGate,
  MAX_SPEECH_THRESHOLD_RMS,
  observeFrame,
  speechThresholdRms,
} from './silence-gate'

const secondAt = (level: number) => new Int16Array(16_000).fill(level)

test('the gate decodes speech, a little after it, and now and then in silence', () => {
  // A floor of 6 gives a threshold of 20 (three times 6 is under the minimum), so 3000 is speech
  // and 6 is not.
  const levels = [6, 6, 6, 3000, ...Array(11).fill(6)]
  let state = createSilenceGateState()
  const reasons = levels.map((level) => {
    const decision = evaluateDecodeGate(observeFrame(state, secondAt(level)))
    state = decision.state
    return decision.reason
  })

  expect(reasons).toEqual([
    ...['priming', 'silent', 'silent', 'speech', 'trailing_after_speech', 'trailing_after_speech'],
    ...Array(8).fill('silent'),
    'budget_exhausted',
  ])
  expect(describeSilenceGate(state)).toBe(
    'skipped=10 allowed=5 gatedAudio=10.0s budgetForced=1 noiseFloorRms=6.0 speechThresholdRms=20.0',
  )
  // The decode just before left no samples waiting, and an empty frame adds none.
  expect(evaluateDecodeGate(observeFrame(state, new Int16Array())).reason).toBe('no_new_audio')
  expect(evaluateDecodeGate(observeFrame(state, secondAt(6)), { force: true }).decode).toBe(true)
})

test('in a loud room everything counts as speech', () => {
  // The first frame sets the floor to 2000, and three times that is cut to 250.
  const state = [2000, 2000, 2000].map(secondAt).reduce(observeFrame, createSilenceGateState())
  expect(speechThresholdRms(state)).toBe(MAX_SPEECH_THRESHOLD_RMS)
  expect(evaluateDecodeGate(state).reason).toBe('speech')
})
