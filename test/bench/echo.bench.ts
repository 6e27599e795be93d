/*
 * Runs each echo canceller over the same recorded speech and its simulated echo, and reports how
 * much echo is gone and how much time that took. Nobody speaks on the near side, so whatever is
 * left in the output is echo.
 */
import { AEC_SAMPLE_RATE } from '@renderer/lib/audio/echo/protocol'
import { createCanceller, decibels, echoOf, readSpeech, runCanceller } from '@test/fixtures/echo-room'
import { speech } from '@test/fixtures/engines'
import type { Figure } from './figures'

const SECONDS = 56

/** Each echo canceller with a far side that never stops talking, which is its most expensive case. */
export default async function measure(): Promise<Figure[]> {
  const far = readSpeech(speech.meeting.path, SECONDS)
  const echo = echoOf(far)
  const figures: Figure[] = []
  for (const algorithm of ['nlms-dtd', 'speex-mdf', 'webrtc-aec3'] as const) {
    const canceller = await createCanceller(algorithm)
    const startedAt = performance.now()
    const cleaned = runCanceller(canceller, echo, far)
    // Seconds of computing for each second of sound: 1.4 s for 56 s gives 0.025, shown as 2.5%.
    const share = (performance.now() - startedAt) / 1000 / (far.length / AEC_SAMPLE_RATE)
    figures.push(
      { name: `${algorithm}: echo removed`, value: decibels(echo, cleaned, 10, SECONDS), unit: 'dB', atLeast: 20 },
      { name: `${algorithm}: share of its thread's budget`, value: 100 * share, unit: '%', atMost: 25 },
    )
  }
  return figures
}
