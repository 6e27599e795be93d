/** Measures a recording in which one person speaks: how long, and what the voice is like. */
import { readWavSamples, SAMPLE_RATE } from '@node/speech/wav-file'
import type { Seconds } from '@shared/time/durations'
import { lengthOf, type TimeSpan, totalLength } from '@shared/time/spans'
import { SherpaOnnxDiarizer } from './diarize/sherpa-onnx-diarizer'

export interface MeasuredVoice {
  /** Of the whole recording. */
  seconds: Seconds
  speechSeconds: Seconds
  /** Null when too little is said. */
  vector: number[] | null
}

/**
 * Likeness from which two voices are one person's. Measured with five real voices, twelve seconds of one against others of
 * two to twelve: those of one person were at 0.71 and above, but for one at 0.61, and two people never above 0.54.
 */
export const SAME_VOICE = 0.65

const FRAME: Seconds = 0.03
/** Below this a microphone hears only the room. */
const QUIET_RMS = 0.004
/** Speech swells and fades all the time, at least 2.8 times in any second and a half. A fan or a hum stays below 1.1. */
const LEAST_SWING = 2
/** Shorter pauses belong to the speech. */
const SHORT_PAUSE: Seconds = 0.3
/** Shorter sounds are clicks. */
const SHORTEST_SOUND: Seconds = 0.1

/** The file is 16 kHz mono 16-bit WAV. */
export async function measureVoice(wavPath: string, embeddingPath: string): Promise<MeasuredVoice> {
  const samples = await readWavSamples(wavPath, 0, Infinity)
  const spans = findSpeech(samples)
  const measured = { seconds: samples.length / SAMPLE_RATE, speechSeconds: totalLength(spans) }
  if (spans.length === 0) return { ...measured, vector: null }
  const diarizer = new SherpaOnnxDiarizer()
  const ranges = spans.map(({ start, end }): [Seconds, Seconds] => [start, end])
  const [voice] = await diarizer.embedSpeakers(wavPath, embeddingPath, [{ id: 'voice', ranges }])
  return { ...measured, vector: voice?.vector ?? null }
}

/** By loudness alone, so music counts as speech. */
function findSpeech(samples: Float32Array): TimeSpan[] {
  const levels = levelsOf(samples)
  const sorted = levels.toSorted((a, b) => a - b)
  const [quiet, loud] = [0.1, 0.9].map((share) => sorted[Math.floor(share * sorted.length)] ?? 0) as [number, number]
  if (loud < QUIET_RMS || loud < quiet * LEAST_SWING) return []
  const bar = Math.max(QUIET_RMS, Math.min(quiet * 3, loud / 4))

  const spans: TimeSpan[] = []
  for (const [index, level] of levels.entries()) {
    if (level < bar) continue
    const [start, end] = [index * FRAME, Math.min((index + 1) * FRAME, samples.length / SAMPLE_RATE)]
    const last = spans.at(-1)
    if (last && start - last.end <= SHORT_PAUSE) last.end = end
    else spans.push({ start, end })
  }
  return spans.filter((span) => lengthOf(span) >= SHORTEST_SOUND)
}

function levelsOf(samples: Float32Array): number[] {
  const frame = FRAME * SAMPLE_RATE
  return Array.from({ length: Math.ceil(samples.length / frame) }, (_, index) => {
    const piece = samples.subarray(index * frame, (index + 1) * frame)
    return Math.sqrt(piece.reduce((sum, sample) => sum + sample * sample, 0) / piece.length)
  })
}
