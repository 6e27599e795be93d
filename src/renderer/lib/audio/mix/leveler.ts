import type { Leveler } from '../echo/wire'
import { LevelMeter } from '../levels'

/** Levels by how loud the speech is, so that breaths and the gaps between words don't raise the gain. */
interface SpeechGate {
  /** How much of the latest sound above the silence floor counts. */
  windowMs: number
  /** Readings this far below the window's mean are no speech. */
  relativeDb: number
}

export interface LevelerConfig {
  targetDb: number
  /** At 0 nothing is made quieter; the limiter takes care of peaks. */
  minGainDb: number
  maxGainDb: number
  /** Below it the gain is held. */
  silenceFloorDb: number
  /** Time constants in seconds. The rise is slow enough not to be heard as pumping. */
  riseTau: number
  fallTau: number
  intervalMs: number
  limiterThresholdDb: number
  limiterAttack: number
  limiterRelease: number
  speechGate?: SpeechGate
}

export type SystemLoudnessLeveler = Leveler

const LIMITER_RATIO = 20

const DEFAULTS: LevelerConfig = {
  targetDb: -20,
  minGainDb: 0,
  maxGainDb: 12,
  silenceFloorDb: -50,
  riseTau: 0.75,
  fallTau: 0.3,
  intervalMs: 100,
  limiterThresholdDb: -2,
  limiterAttack: 0.0005,
  limiterRelease: 0.25,
}

/** Steers the input toward one loudness: a slow gain, then a limiter. */
export function createSystemLoudnessLeveler(
  context: BaseAudioContext,
  input: AudioNode,
  overrides: Partial<LevelerConfig> = {},
): SystemLoudnessLeveler {
  const config = { ...DEFAULTS, ...overrides }
  const chooseGainDb = createGainRule(config)
  const meter = new LevelMeter(input)
  const makeup = new GainNode(context)
  const limiter = new DynamicsCompressorNode(context, {
    threshold: config.limiterThresholdDb,
    attack: config.limiterAttack,
    release: config.limiterRelease,
    knee: 0,
    ratio: LIMITER_RATIO,
  })
  // The browser's compressor adds 60 % of what it would take off a full-scale signal to everything. This undoes that.
  const trim = new GainNode(context, { gain: 10 ** ((0.6 * config.limiterThresholdDb * (1 - 1 / LIMITER_RATIO)) / 20) })
  input.connect(makeup).connect(limiter).connect(trim)
  let timer: ReturnType<typeof setInterval> | undefined
  let isDisposed = false

  function adjust(): void {
    const gainDb = chooseGainDb(meter.readRms())
    if (gainDb === null) return
    const gain = 10 ** (gainDb / 20)
    makeup.gain.setTargetAtTime(gain, context.currentTime, gain > makeup.gain.value ? config.riseTau : config.fallTau)
  }

  return {
    output: trim,
    start() {
      if (!isDisposed) timer ??= setInterval(adjust, config.intervalMs)
    },
    dispose() {
      if (isDisposed) return
      isDisposed = true
      clearInterval(timer)
      for (const node of [makeup, limiter, trim]) node.disconnect()
      try {
        input.disconnect(meter.analyser)
        input.disconnect(makeup)
      } catch {
        // The input's owner has disconnected it already.
      }
    },
  }
}

/** Returns a function from each RMS reading to the gain to steer toward, or to null where the gain is held. */
function createGainRule({ targetDb, minGainDb, maxGainDb, silenceFloorDb, intervalMs, speechGate }: LevelerConfig) {
  const recentPowers: number[] = []

  function estimateSpeechPower(power: number, { windowMs, relativeDb }: SpeechGate): number {
    if (recentPowers.push(power) > windowMs / intervalMs) recentPowers.shift()
    const gate = mean(recentPowers) * 10 ** (-relativeDb / 10)
    return mean(recentPowers.filter((each) => each >= gate))
  }

  return (rms: number): number | null => {
    const power = rms * rms
    if (Number.isNaN(power) || 10 * Math.log10(power) < silenceFloorDb) return null
    const levelDb = 10 * Math.log10(speechGate ? estimateSpeechPower(power, speechGate) : power)
    return Math.min(maxGainDb, Math.max(minGainDb, targetDb - levelDb))
  }
}

function mean(values: number[]): number {
  return values.reduce((sum, value) => sum + value, 0) / values.length
}
