/** Listens to the microphone before a recording starts, so that nobody records an hour of a muted one. */

import { getT } from '@renderer/lib/i18n'
import { errorMessage } from '@shared/errors'
import { delay } from '@shared/time/delay'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { settlesWithin } from '@shared/time/time-limit'
import { readAnalyserRms } from '../levels'
import { closeContext, stopTracks } from '../release'
import { audioWords } from '../words'
import { openMicrophone } from './open'

const READING_INTERVAL_MS = 16
const WINDOW_MS = 1000
/** A device that has just been opened can send silence for more than a second. */
const EXTENSION_MS = 3000
const RESUME_TIMEOUT_MS = (2 * SECOND) as Milliseconds

const FAILURE_WORDS = {
  'no-mic-access': 'libMicNoAccess',
  'no-samples': 'libMicNoSamples',
  'all-zero': 'libMicAllZero',
  aborted: 'libMicAborted',
} as const

interface Readings {
  samplesReceived: number
  /** The mean of the readings, from 0 to 1. */
  rmsAvg: number
}

interface MicPreflightFailure extends Readings {
  ok: false
  reason: keyof typeof FAILURE_WORDS
  errorName?: string
  errorMessage?: string
}

type MicPreflightResult = ({ ok: true } & Readings) | MicPreflightFailure

interface MicPreflightOptions {
  bypass?: boolean
  durationMs?: number
  /** How much longer to listen when the first window was digital silence. */
  extendMs?: number
  signal?: AbortSignal
  deviceId?: string
}

const NO_READINGS: Readings = { samplesReceived: 0, rmsAvg: 0 }

export class MicPreflightError extends Error {
  override name = 'MicPreflightError'

  constructor(readonly result: MicPreflightFailure) {
    super(micPreflightFriendlyMessage(result))
  }
}

function micPreflightFriendlyMessage({ reason }: Pick<MicPreflightFailure, 'reason'>): string {
  return getT(audioWords).t(FAILURE_WORDS[reason])
}

/** Never rejects, and always releases the microphone. */
export async function runMicPreflightCheck(
  options: MicPreflightOptions = {},
  open: (deviceId?: string) => Promise<{ stream: MediaStream }> = openSupportedMicrophone,
): Promise<MicPreflightResult> {
  if (options.bypass) return { ok: true, ...NO_READINGS }
  const startedAt = performance.now()
  let stream: MediaStream | undefined
  let result: MicPreflightResult
  try {
    ;({ stream } = await open(options.deviceId))
    result = await listenTo(stream, options)
  } catch (error) {
    const errorName = error instanceof Error ? error.name : 'Error'
    result = { ok: false, reason: 'no-mic-access', ...NO_READINGS, errorName, errorMessage: errorMessage(error) }
  }
  stopTracks(stream)
  if (!result.ok)
    logPreflightFailure(result, { startedAt, deviceLabel: stream?.getTracks()[0]?.label }, options.deviceId)
  return result
}

async function openSupportedMicrophone(deviceId?: string) {
  if (!navigator.mediaDevices) throw new DOMException('This page has no access to devices', 'NotSupportedError')
  return openMicrophone(deviceId)
}

async function listenTo(stream: MediaStream, options: MicPreflightOptions): Promise<MicPreflightResult> {
  const context = new AudioContext()
  try {
    const analyser = new AnalyserNode(context)
    context.createMediaStreamSource(stream).connect(analyser)
    await settlesWithin(context.resume(), RESUME_TIMEOUT_MS)
    // A context that does not run reads as silence, which says nothing about the microphone.
    if (context.state !== 'running' && !options.signal?.aborted) return { ok: true, ...NO_READINGS }
    const samples = new Uint8Array(analyser.fftSize)
    return await takeReadings(() => readAnalyserRms(analyser, samples), options)
  } finally {
    void closeContext(context)
  }
}

/** Reads through the first window, and on through the extension for as long as there was only silence. */
export async function takeReadings(
  readRms: () => number,
  { durationMs = WINDOW_MS, extendMs = EXTENSION_MS, signal }: MicPreflightOptions,
): Promise<MicPreflightResult> {
  const inWindow = Math.floor(durationMs / READING_INTERVAL_MS)
  const atMost = inWindow + Math.floor(extendMs / READING_INTERVAL_MS)
  let count = 0
  let sum = 0
  // A timer comes late. Counted from the start, that does not add up.
  const startedAt = performance.now()
  const untilNext = () => startedAt + (count + 1) * READING_INTERVAL_MS - performance.now()
  while (count < (sum > 0 ? inWindow : atMost)) {
    await delay(Math.max(0, untilNext()), signal)
    if (signal?.aborted) break
    sum += readRms()
    count++
  }
  const readings = { samplesReceived: count, rmsAvg: count > 0 ? sum / count : 0 }
  if (signal?.aborted) return { ok: false, reason: 'aborted', ...readings }
  if (sum > 0) return { ok: true, ...readings }
  return { ok: false, reason: count > 0 ? 'all-zero' : 'no-samples', ...readings }
}

function logPreflightFailure(
  result: MicPreflightFailure,
  { startedAt, deviceLabel }: { startedAt: number; deviceLabel?: string },
  deviceId?: string,
): void {
  const fields = [
    `reason=${result.reason}`,
    `device="${deviceLabel || 'unknown'}"`,
    `requestedDevice=${deviceId ? 'chosen' : 'default'}`,
    `listenedMs=${Math.round(performance.now() - startedAt)}`,
    `samples=${result.samplesReceived}`,
    `rms=${result.rmsAvg.toFixed(5)}`,
    result.errorName && `error=${result.errorName}`,
    result.errorMessage && `message="${result.errorMessage}"`,
  ]
  console.warn(`[MicPreflight] failed ${fields.filter(Boolean).join(' ')}`)
}
