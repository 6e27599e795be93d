/**
 * Decides whether a live decode is worth running, from a running estimate of the room's noise. It drops no audio: the
 * next decode that runs covers what was skipped. Levels are in 16-bit sample units.
 */

import { SAMPLE_RATE } from '@node/speech/wav-file'
import type { Seconds } from '@shared/time/durations'

const GATE_SAMPLE_RATE_HZ = SAMPLE_RATE
export const FLOOR_PRIMING_SEC = 2
/**
 * Until this many samples are heard (32,000 at 16 kHz) the floor is not relied on and decodes run.
 */
export const FLOOR_PRIMING_SAMPLES = FLOOR_PRIMING_SEC * GATE_SAMPLE_RATE_HZ
/**
 * Refilled by each frame with speech, and used up by decodes that cover no speech.
 */
const TRAILING_DECODES_AFTER_SPEECH = 2
/**
 * The longest silence that may be skipped in a row, 8 seconds, before one decode is let through.
 */
const MAX_GATED_SILENCE_SAMPLES = 8 * GATE_SAMPLE_RATE_HZ
export const MAX_SPEECH_THRESHOLD_RMS = 250
/**
 * A short, sharp sound barely lifts the RMS of its frame, so a peak of four times the threshold
 * counts as speech too.
 */
const SPEECH_PEAK_MARGIN_OVER_RMS_THRESHOLD = 4

/**
 * The share of the distance that the floor moves per frame: quickly down to a quieter room, slowly
 * up to a louder one. At a floor of 100, a frame of 50 gives 85, and a frame of 150 without speech
 * gives 101.
 */
const FLOOR_ATTACK = 0.3
const FLOOR_DECAY = 0.02
const SPEECH_MARGIN_OVER_FLOOR = 3
/** A muted microphone has a floor of 0, over which even more silence would count as speech. */
const MIN_SPEECH_THRESHOLD_RMS = 20

/**
 * Float samples have to be on the 16-bit scale as well, not from -1 to 1, because the thresholds
 * are compared with them directly.
 */
export type Samples = Int16Array | Float32Array

interface SilenceGateState {
  /** Null until the first frame. */
  readonly noiseFloorRms: number | null
  readonly samplesObserved: number
  readonly samplesSinceDecode: number
  readonly peakRmsSinceDecode: number
  readonly peakAmplitudeSinceDecode: number
  readonly speechSinceDecode: boolean
  readonly trailingDecodesOwed: number
  /**
   * The part of `samplesSinceDecode` that earlier skips have already added to `gatedSamplesTotal`.
   */
  readonly gatedSamplesSinceDecode: number
  readonly skippedDecodes: number
  readonly allowedDecodes: number
  readonly gatedSamplesTotal: number
  readonly budgetForcedDecodes: number
}

type GateReason =
  'forced' | 'priming' | 'no_new_audio' | 'speech' | 'trailing_after_speech' | 'budget_exhausted' | 'silent'

/**
 * What starts again after a decode. The noise floor, the owed trailing decodes and the totals live
 * on.
 */
const JUST_DECODED = {
  samplesSinceDecode: 0,
  peakRmsSinceDecode: 0,
  peakAmplitudeSinceDecode: 0,
  speechSinceDecode: false,
  gatedSamplesSinceDecode: 0,
}

export function createSilenceGateState(): SilenceGateState {
  return {
    ...JUST_DECODED,
    noiseFloorRms: null,
    samplesObserved: 0,
    trailingDecodesOwed: 0,
    skippedDecodes: 0,
    allowedDecodes: 0,
    gatedSamplesTotal: 0,
    budgetForcedDecodes: 0,
  }
}

/**
 * Returns a new state and leaves the given one as it was. An empty frame changes nothing.
 */
export function observeFrame(state: SilenceGateState, frame: Samples): SilenceGateState {
  if (frame.length === 0) return state
  const rms = frameRms(frame)
  const peak = framePeak(frame)
  // Judged against the floor from before this frame, so that a loud frame can't raise the bar for
  // itself. The first frame has no floor to compare with and is not speech.
  const isSpeech = state.noiseFloorRms !== null && reachesThreshold({ rms, peak }, speechThresholdRms(state))
  return {
    ...state,
    noiseFloorRms: nextFloor(state.noiseFloorRms ?? rms, rms, isSpeech),
    samplesObserved: state.samplesObserved + frame.length,
    samplesSinceDecode: state.samplesSinceDecode + frame.length,
    peakRmsSinceDecode: Math.max(state.peakRmsSinceDecode, rms),
    peakAmplitudeSinceDecode: Math.max(state.peakAmplitudeSinceDecode, peak),
    speechSinceDecode: state.speechSinceDecode || isSpeech,
    trailingDecodesOwed: isSpeech ? TRAILING_DECODES_AFTER_SPEECH : state.trailingDecodesOwed,
  }
}

/**
 * The caller has to carry on with the returned state: it holds the reset after a decode or the
 * count of a skip.
 */
export function evaluateDecodeGate(
  state: SilenceGateState,
  { force = false } = {},
): { decode: boolean; reason: GateReason; state: SilenceGateState } {
  const reason = force ? 'forced' : gateReason(state)
  // `silent` is the one reason that holds a decode back.
  const decode = reason !== 'silent'
  return { decode, reason, state: decode ? afterDecode(state, reason) : afterSkip(state) }
}

/** In a room louder than the cap everything counts as speech, which is the safe way to be wrong. */
export function speechThresholdRms({ noiseFloorRms }: Pick<SilenceGateState, 'noiseFloorRms'>): number {
  const overFloor = (noiseFloorRms ?? 0) * SPEECH_MARGIN_OVER_FLOOR
  return Math.min(MAX_SPEECH_THRESHOLD_RMS, Math.max(MIN_SPEECH_THRESHOLD_RMS, overFloor))
}

export function reachesThreshold({ rms, peak }: { rms: number; peak: number }, thresholdRms: number): boolean {
  return rms >= thresholdRms || peak >= thresholdRms * SPEECH_PEAK_MARGIN_OVER_RMS_THRESHOLD
}

export function frameRms(frame: Samples): number {
  let sum = 0
  for (const sample of frame) sum += sample * sample
  return frame.length ? Math.sqrt(sum / frame.length) : 0
}

export function framePeak(frame: Samples): number {
  let peak = 0
  for (const sample of frame) peak = Math.max(peak, Math.abs(sample))
  return peak
}

function gatedSecondsTotal(state: SilenceGateState): Seconds {
  return state.gatedSamplesTotal / GATE_SAMPLE_RATE_HZ
}

export function describeSilenceGate(state: SilenceGateState): string {
  return [
    `skipped=${state.skippedDecodes}`,
    `allowed=${state.allowedDecodes}`,
    `gatedAudio=${gatedSecondsTotal(state).toFixed(1)}s`,
    `budgetForced=${state.budgetForcedDecodes}`,
    `noiseFloorRms=${state.noiseFloorRms?.toFixed(1) ?? 'unset'}`,
    `speechThresholdRms=${speechThresholdRms(state).toFixed(1)}`,
  ].join(' ')
}

/**
 * Speech can't raise the floor, or a long talk would end up as background noise. A frame below the
 * floor lowers it in either case.
 */
function nextFloor(floor: number, rms: number, isSpeech: boolean): number {
  if (rms < floor) return floor + (rms - floor) * FLOOR_ATTACK
  return isSpeech ? floor : floor + (rms - floor) * FLOOR_DECAY
}

/**
 * The order matters: speech goes before the owed decodes, and those go before the silence budget,
 * which counts what earlier skips held back.
 */
function gateReason(state: SilenceGateState): GateReason {
  if (state.samplesObserved < FLOOR_PRIMING_SAMPLES) return 'priming'
  if (state.samplesSinceDecode === 0) return 'no_new_audio'
  if (state.speechSinceDecode) return 'speech'
  if (state.trailingDecodesOwed > 0) return 'trailing_after_speech'
  return state.gatedSamplesSinceDecode >= MAX_GATED_SILENCE_SAMPLES ? 'budget_exhausted' : 'silent'
}

function afterDecode(state: SilenceGateState, reason: GateReason): SilenceGateState {
  // A decode over speech or over nothing new leaves the owed trailing decodes alone; a forced one
  // over silence uses one up.
  const ranOverSilence = state.samplesSinceDecode > 0 && !state.speechSinceDecode
  return {
    ...state,
    ...JUST_DECODED,
    trailingDecodesOwed: Math.max(0, state.trailingDecodesOwed - (ranOverSilence ? 1 : 0)),
    allowedDecodes: state.allowedDecodes + 1,
    budgetForcedDecodes: state.budgetForcedDecodes + (reason === 'budget_exhausted' ? 1 : 0),
  }
}

function afterSkip(state: SilenceGateState): SilenceGateState {
  // Adds just the samples that came since the previous skip. With 48,000 waiting and 32,000
  // already counted, the total grows by 16,000.
  return {
    ...state,
    skippedDecodes: state.skippedDecodes + 1,
    gatedSamplesTotal: state.gatedSamplesTotal + state.samplesSinceDecode - state.gatedSamplesSinceDecode,
    gatedSamplesSinceDecode: state.samplesSinceDecode,
  }
}
