/** Finds that the computer's sound is silent while somebody talks: in a call, the others would be missing. */

import { tickCredit } from '@renderer/lib/audio/health/tick-credit'
import { MIC_SPEECH_RMS } from '@renderer/lib/audio/meters/mic-speech-meter'
import { type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'

const SILENT_AFTER_MS: Milliseconds = 60 * SECOND
const MIC_SPEECH_MS: Milliseconds = 5 * SECOND

const SYSTEM_SIGNAL_RMS = 0.001
const LOWEST_DB = -100

interface SourceTotals {
  /** With a reading. */
  meteredSec: Seconds
  /** With speech or a signal. */
  activeSec: Seconds
  maxRms: number
}

interface SilenceGuardState {
  mic: SourceTotals
  system: SourceTotals
  /** How many times it was silent for long. */
  episodes: number
  lastTickMs: Milliseconds | null
  silentMs: Milliseconds
  /** Since the silence began. */
  speechMs: Milliseconds
  isReported: boolean
}

interface SilenceGuardInput {
  nowMs: Milliseconds
  micRms: number | null
  systemRms: number | null
  paused: boolean
}

type SilenceGuardEvent = { kind: 'none' } | { kind: 'silent' | 'restored'; silentMs: Milliseconds }

export function createSilenceGuard(): SilenceGuardState {
  const totals: SourceTotals = { meteredSec: 0, activeSec: 0, maxRms: 0 }
  return { mic: totals, system: totals, episodes: 0, lastTickMs: null, silentMs: 0, speechMs: 0, isReported: false }
}

export function tickSilenceGuard(
  state: SilenceGuardState,
  { nowMs, micRms, systemRms, paused }: SilenceGuardInput,
): { state: SilenceGuardState; event: SilenceGuardEvent } {
  if (paused || systemRms === null) return { state: { ...state, lastTickMs: nowMs }, event: { kind: 'none' } }
  const tickMs = tickCredit(state.lastTickMs, nowMs)
  const isSpeaking = micRms !== null && micRms >= MIC_SPEECH_RMS
  const hasSignal = systemRms > SYSTEM_SIGNAL_RMS
  const next = {
    ...state,
    mic: micRms === null ? state.mic : addTo(state.mic, micRms, isSpeaking, tickMs),
    system: addTo(state.system, systemRms, hasSignal, tickMs),
    lastTickMs: nowMs,
  }
  const silentMs = state.silentMs + tickMs
  if (hasSignal) {
    const event: SilenceGuardEvent = state.isReported ? { kind: 'restored', silentMs } : { kind: 'none' }
    return { state: { ...next, silentMs: 0, speechMs: 0, isReported: false }, event }
  }

  const speechMs = state.speechMs + (isSpeaking ? tickMs : 0)
  const isDue = !state.isReported && silentMs >= SILENT_AFTER_MS && speechMs >= MIC_SPEECH_MS
  return {
    state: {
      ...next,
      silentMs,
      speechMs,
      isReported: state.isReported || isDue,
      episodes: state.episodes + (isDue ? 1 : 0),
    },
    event: isDue ? { kind: 'silent', silentMs } : { kind: 'none' },
  }
}

/** For reports. */
export function summarizeSourceTotals({ mic, system, episodes }: SilenceGuardState) {
  return {
    micMeteredSec: oneDecimal(mic.meteredSec),
    micSpeechSec: oneDecimal(mic.activeSec),
    micMaxDb: toDb(mic.maxRms),
    systemMeteredSec: oneDecimal(system.meteredSec),
    systemSignalSec: oneDecimal(system.activeSec),
    systemMaxDb: toDb(system.maxRms),
    silentEpisodes: episodes,
  }
}

function addTo(totals: SourceTotals, rms: number, isActive: boolean, tickMs: Milliseconds): SourceTotals {
  const seconds = tickMs / SECOND
  return {
    meteredSec: totals.meteredSec + seconds,
    activeSec: totals.activeSec + (isActive ? seconds : 0),
    maxRms: Math.max(totals.maxRms, rms || 0),
  }
}

function toDb(rms: number): number {
  return rms > 0 ? oneDecimal(Math.max(LOWEST_DB, 20 * Math.log10(rms))) : LOWEST_DB
}

function oneDecimal(value: number): number {
  return Math.round(value * 10) / 10
}
