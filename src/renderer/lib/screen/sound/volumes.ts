/** How loud the microphone and the computer's sound go into a screen recording, by the person's settings. */

import type { CaptureLeg } from '@renderer/lib/audio/capture-graph'
import { computeBalanceGains, manualSystemGain } from '@renderer/lib/audio/echo/balance'
import type { LegVolume } from '@renderer/lib/audio/mix/balanced-mix'
import type { LevelerConfig } from '@renderer/lib/audio/mix/leveler'
import type { SettingKey, StoredSettings } from '@shared/settings'

const NUMBERS = {
  system_loudness_target_db: { unset: -20, min: -25, max: -15 },
  system_loudness_max_gain_db: { unset: 12, min: 6, max: 15 },
  screen_recording_system_mic_balance: { unset: 0, min: -10, max: 10 },
  screen_recording_system_gain_db: { unset: 0, min: -12, max: 6 },
} satisfies Partial<Record<SettingKey, { unset: number; min: number; max: number }>>

const AUTO_BALANCE_MAX_CUT_DB = -12
const AUTO_BALANCE_MIC_MAX_GAIN_DB = 15
const AUTO_BALANCE_GATE = { windowMs: 3000, relativeDb: 10 }
/** A voice is steered more gently: a pause must not raise it before the next word. */
const MIC_RIDING = { riseTau: 1.5, fallTau: 0.4 }

function readClampedNumber(settings: StoredSettings, key: keyof typeof NUMBERS): number {
  const { unset, min, max } = NUMBERS[key]
  const value = Number.parseFloat(settings[key] ?? '')
  return Number.isFinite(value) ? Math.min(max, Math.max(min, value)) : unset
}

/** Null for a source that is not levelled. */
function planScreenAudioLeveling(settings: StoredSettings): Record<CaptureLeg, Partial<LevelerConfig> | null> {
  if (settings.screen_recording_audio_normalize === 'false') return { system: null, microphone: null }
  const targetDb = readClampedNumber(settings, 'system_loudness_target_db')
  const maxGainDb = readClampedNumber(settings, 'system_loudness_max_gain_db')
  if (settings.screen_recording_auto_balance === 'false') return { system: { targetDb, maxGainDb }, microphone: null }
  const balanced = { targetDb, minGainDb: AUTO_BALANCE_MAX_CUT_DB, speechGate: AUTO_BALANCE_GATE }
  return {
    system: { ...balanced, maxGainDb },
    microphone: { ...balanced, maxGainDb: AUTO_BALANCE_MIC_MAX_GAIN_DB, ...MIC_RIDING },
  }
}

export function readScreenVolumes(settings: StoredSettings): Record<CaptureLeg, LegVolume> {
  const { system, microphone } = planScreenAudioLeveling(settings)
  const { micGain, sysGain } = computeBalanceGains(readClampedNumber(settings, 'screen_recording_system_mic_balance'))
  const manualGainDb = readClampedNumber(settings, 'screen_recording_system_gain_db')
  return {
    system: { leveler: system, gain: system ? sysGain : manualSystemGain(sysGain, manualGainDb) },
    microphone: { leveler: microphone, gain: micGain },
  }
}
