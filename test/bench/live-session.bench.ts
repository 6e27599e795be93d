/** A real meeting on this computer; then four hours and their final pass, with engines that answer at once. */
import { mkdtempSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { runFinalTranscriptPass } from '@main/offline/live-session/final-pass/final-transcript-pass'
import { PreviewPace } from '@main/offline/transcribe/live/session/preview-pace'
import { WordPath } from '@main/offline/transcribe/live/session/word-path'
import { SAMPLING_RATE } from '@node/speech/window-wav'
import { parseWhisperServerWords } from '@node/speech/words/parse-words'
import type { WordDecoder } from '@node/speech/words/word-decoder'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import { removeFolder } from '@test/fixtures/remove-folder'
import { startLoadMeter } from '@test/journeys/support/load-meter'
import { type Figure, median } from './figures'
import { measureLiveMeeting } from './live-meeting'

/**
 * 14,400 seconds, which is also the number of steps that `feedSession` takes.
 */
const SESSION_SEC = 4 * 3600
const COMPARED_SEC = 600
const LINE_SEC = 4

export default async function (): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  try {
    return [...(await measureLiveMeeting(folder)), ...(await feedSession(folder)), ...(await mergeFinalPass())]
  } finally {
    await removeFolder(folder)
  }
}

/**
 * Feeds the session one second at a time and waits for the answer before sending the next, so the
 * four hours pass as fast as the computing allows.
 */
async function feedSession(folder: string): Promise<Figure[]> {
  let sentSec = 0
  let onAnswer = () => {}
  const decoder: WordDecoder = {
    load: async () => {},
    unload: async () => {},
    cancel: () => false,
    async decodeWindowWords(path) {
      // The length in whole seconds, from the file size: two bytes a sample, without the header.
      const length = Math.round((statSync(path).size - WAV_HEADER_BYTES) / 2 / SAMPLING_RATE)
      const seconds = Array.from({ length }, (_, second) => second)
      // Words are named by their second in the session, not in the window, so that overlapping
      // windows agree on them. With 20 seconds sent, a window of 5 gives `w15` to `w19`.
      const words = seconds.map((at) => ({ text: `w${sentSec - length + at}`, start: at + 0.1, end: at + 0.6 }))
      return { ...parseWhisperServerWords(''), words, segmentEndTimes: seconds, language: 'en' }
    },
  }
  // A failed decode also counts as an answer, or the step would wait forever.
  const context = { sessionId: 'bench', language: 'en', folder, onPace() {}, onDecodeError: () => onAnswer() }
  const path = new WordPath(
    { ...context, onTurn: (turn) => turn.is_partial && onAnswer() },
    { decoder, pace: new PreviewPace(), decodeLimitMs: () => 30_000 },
  )

  const stepMs: number[] = []
  const stopMeter = startLoadMeter()
  while (sentSec++ < SESSION_SEC) {
    // Processor time, not elapsed time, so waiting costs nothing. The values are in microseconds,
    // hence the division by 1,000 below.
    const before = process.cpuUsage()
    await new Promise<void>((resolve) => {
      // Set before the sound is pushed, so that no answer can come too early to be noticed. Ten
      // frames of a tenth of a second make up the step.
      onAnswer = resolve
      for (let frame = 0; frame < 10; frame++) path.push(new Int16Array(SAMPLING_RATE / 10).fill(3000))
    })
    const { user, system } = process.cpuUsage(before)
    stepMs.push((user + system) / 1000)
  }
  // Read before the unload, while the session still holds what it has gathered.
  const { growthBytes } = stopMeter()
  await path.unload()

  // Medians of the first and the last ten minutes, 600 steps each.
  const [first, last] = [median(stepMs.slice(0, COMPARED_SEC)), median(stepMs.slice(-COMPARED_SEC))]
  return [
    { name: 'computing for a second of live sound, without the engine', value: median(stepMs), unit: 'ms', atMost: 20 },
    { name: 'the same after four hours, against the start', value: last / first, unit: '×', atMost: 1.5 },
    { name: 'growth over four hours', value: growthBytes / 2 ** 20, unit: 'MB', atMost: 100 },
  ]
}

async function mergeFinalPass(): Promise<Figure[]> {
  // 3,600 lines of four seconds, each with a pause of half a second at its end: the second runs
  // from 4 to 7.5.
  const segments = Array.from({ length: SESSION_SEC / LINE_SEC }, (_, index) => ({
    start: index * LINE_SEC,
    end: (index + 1) * LINE_SEC - 0.5,
    text: `We agreed on point ${index} of the plan. and Anna will send it.`,
  }))
  const figures: Figure[] = []
  // At 30, four hours of sound take 480 seconds to transcribe; at 1, they take another four hours.
  // The name of each figure carries the mode that the pass reports.
  for (const audioSecPerSec of [30, 1]) {
    const stopMeter = startLoadMeter()
    const { mode } = await runFinalTranscriptPass({
      durationSec: SESSION_SEC,
      segments,
      speed: { audioSecPerSec, overheadMs: 1000 },
      isMeetingRecording: () => false,
      transcribeWindow: ({ start, end }) => setImmediate(segments.slice(start / LINE_SEC, end / LINE_SEC)),
      cancelRun: () => {},
      sleep: () => setImmediate(),
    })
    // Gives the event loop a turn before the meter is read, so that the last stretch of computing
    // has ended by then.
    await new Promise((resolve) => setTimeout(resolve, 10))
    const value = stopMeter().longestComputingMs
    figures.push({ name: `final pass over four hours (${mode}): longest computing`, value, unit: 'ms', atMost: 50 })
  }
  return figures
}
