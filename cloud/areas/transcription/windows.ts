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
/** Over so long a silence, recognizers invent words or lose those after it. */
const SILENCE_FRAMES = 40
/** What a window keeps of the silence around its speech. */
const MARGIN_FRAMES = 5
/** A voice stands out this much from the quiet frames around it. Steady noise does not. */
const VOICE_OVER_QUIET = 3

export async function transcribeSpan(
  recognizer: Recognizer,
  wavPath: string,
  span: TimeSpan,
): Promise<RecognizedSpeech> {
  const heard: RecognizedSpeech = { words: [], language: null }
  for (let start = span.start; span.end - start >= FRAME; ) {
    const end = Math.min(span.end, start + LONGEST_WINDOW)
    const samples = await readWavSamples(wavPath, start, end)
    // A short stretch may hold nothing but speech, so the sound before it tells how quiet the room is.
    const around = await readWavSamples(wavPath, Math.max(0, end - LONGEST_WINDOW), end)
    const window = findWindow(frameLevels(samples), quietLevelOf(frameLevels(around)), end === span.end)
    if (window.hasVoice) {
      const [first, last] = [window.start, window.end].map((time) => Math.round(time * SAMPLE_RATE))
      const pcm = toPcm(samples.subarray(first, last))
      // An engine that died or got stuck is started again for the next window, so one failure need not cost the whole file.
      const { words, language } = await recognizer.decode(pcm).catch(() => recognizer.decode(pcm))
      const offset = start + window.start
      for (const word of words) heard.words.push({ ...word, start: offset + word.start, end: offset + word.end })
      if (words.length > 0) heard.language ??= language
    }
    start = window.end === Number.POSITIVE_INFINITY ? end : start + window.end
  }
  return heard
}

/** The first speech in these frames, up to a long silence. An infinite end is that of the frames. */
function findWindow(levels: number[], quiet: number, isLast: boolean): TimeSpan & { hasVoice: boolean } {
  const isVoice = levels.map((level) => level > VOICE_OVER_QUIET * quiet)
  const first = isVoice.indexOf(true)
  if (first < 0) return { start: 0, end: Number.POSITIVE_INFINITY, hasVoice: false }
  let last = first
  for (let frame = first; frame < levels.length && frame - last <= SILENCE_FRAMES; frame++) {
    if (isVoice[frame]) last = frame
  }
  const start = Math.max(0, first - MARGIN_FRAMES) * FRAME
  if (levels.length - last > SILENCE_FRAMES) return { start, end: (last + 1 + MARGIN_FRAMES) * FRAME, hasVoice: true }
  if (isLast) return { start, end: Number.POSITIVE_INFINITY, hasVoice: true }
  // The speech goes on after these frames, so it gets a whole window of its own.
  return start > 0 ? { start: 0, end: start, hasVoice: false } : { start, end: quietestMoment(levels), hasVoice: true }
}

function frameLevels(samples: Float32Array): number[] {
  const size = FRAME * SAMPLE_RATE
  return Array.from({ length: Math.floor(samples.length / size) }, (_, frame) => {
    const energy = samples.subarray(frame * size, (frame + 1) * size).reduce((sum, sample) => sum + sample ** 2, 0)
    return Math.sqrt(energy / size)
  })
}

function quietLevelOf(levels: number[]): number {
  return levels.toSorted((a, b) => a - b)[Math.floor(levels.length / 10)] ?? 0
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
