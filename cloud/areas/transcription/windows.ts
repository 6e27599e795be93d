/** Transcribes a stretch of a long file, in windows that end where nobody speaks. */
import type { RecognizedSpeech, Recognizer } from '@cloud/areas/speech/recognizer'
import { readWavSamples, SAMPLE_RATE } from '@node/speech/wav-file'
import type { Seconds } from '@shared/time/durations'
import type { TimeSpan } from '@shared/time/spans'

const LONGEST_WINDOW: Seconds = 25
const SHORTEST_WINDOW: Seconds = 12
const FRAME: Seconds = 0.1
/** A pause between sentences is at least this many frames long; one between syllables is not. */
const PAUSE_FRAMES = 4
/** A voice stands out this much from the quiet frames of its window. Steady noise does not. */
const VOICE_OVER_QUIET = 3

export async function transcribeSpan(
  recognizer: Recognizer,
  wavPath: string,
  span: TimeSpan,
): Promise<RecognizedSpeech> {
  const heard: RecognizedSpeech = { words: [], language: null }
  for (let start = span.start; span.end - start >= FRAME; ) {
    const isLast = span.end - start <= LONGEST_WINDOW
    const samples = await readWavSamples(wavPath, start, isLast ? span.end : start + LONGEST_WINDOW)
    const levels = frameLevels(samples)
    const length = isLast ? span.end - start : quietestMoment(levels)
    if (hasVoice(levels)) {
      const { words, language } = await recognizer.decode(toPcm(samples.subarray(0, Math.round(length * SAMPLE_RATE))))
      for (const word of words) heard.words.push({ ...word, start: start + word.start, end: start + word.end })
      if (words.length > 0) heard.language ??= language
    }
    start += length
  }
  return heard
}

function frameLevels(samples: Float32Array): number[] {
  const size = FRAME * SAMPLE_RATE
  return Array.from({ length: Math.floor(samples.length / size) }, (_, frame) => {
    const energy = samples.subarray(frame * size, (frame + 1) * size).reduce((sum, sample) => sum + sample ** 2, 0)
    return Math.sqrt(energy / size)
  })
}

function hasVoice(levels: number[]): boolean {
  const sorted = levels.toSorted((a, b) => a - b)
  return (sorted.at(-1) ?? 0) > VOICE_OVER_QUIET * (sorted[Math.floor(sorted.length / 10)] ?? 0)
}

function quietestMoment(levels: number[]): Seconds {
  let quietest = { level: Number.POSITIVE_INFINITY, at: LONGEST_WINDOW }
  for (let frame = Math.round(SHORTEST_WINDOW / FRAME); frame + PAUSE_FRAMES <= levels.length; frame++) {
    const level = Math.max(...levels.slice(frame, frame + PAUSE_FRAMES))
    if (level <= quietest.level) quietest = { level, at: (frame + PAUSE_FRAMES / 2) * FRAME }
  }
  return quietest.at
}

function toPcm(samples: Float32Array): Uint8Array {
  return new Uint8Array(Int16Array.from(samples, (sample) => sample * 32_768).buffer)
}
