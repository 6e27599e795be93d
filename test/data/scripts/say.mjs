/** Speaks sentences with flite. `speech/sentences.txt` says which ones the `notes` speech model understands. */
import { execFileSync } from 'node:child_process'
import { readFileSync, rmSync } from 'node:fs'
import { writeSpeech } from './compose-speech.mjs'

const RATE = 16000
const LEAD_SECONDS = 0.3
const PAUSE_SECONDS = 0.45
const PAUSE_BETWEEN_VOICES_SECONDS = 0.8

/**
 * Writes the WAV file, and beside it who says what when.
 * @param {{ voice: 'slt' | 'rms' | 'awb' | 'kal16', text: string }[]} lines These are flite's voices at 16 kHz.
 * @param {string} wavFile
 */
export function say(lines, wavFile) {
  let position = LEAD_SECONDS * RATE
  const placed = lines.map(({ voice, text }, index) => {
    const sound = speak(voice, text, `${wavFile}.sentence`)
    const start = position
    const isLastOfTurn = (lines[index + 1]?.voice ?? voice) !== voice
    position += sound.length + Math.round((isLastOfTurn ? PAUSE_BETWEEN_VOICES_SECONDS : PAUSE_SECONDS) * RATE)
    return { speaker: voice, text, sound, start }
  })
  const samples = new Float32Array(position)
  for (const { sound, start } of placed) samples.set(sound, start)
  writeSpeech(wavFile, samples, 'en', placed)
}

/**
 * One sentence, without the silence that flite puts around it.
 * @param {string} voice
 * @param {string} text
 * @param {string} scratchFile
 */
function speak(voice, text, scratchFile) {
  execFileSync('flite', ['-voice', voice, '-t', text, '-o', scratchFile])
  const wav = readFileSync(scratchFile)
  rmSync(scratchFile)
  const samples = new Int16Array(Uint8Array.from(wav.subarray(wav.indexOf('data') + 8)).buffer)
  const isLoud = (/** @type {number} */ sample) => Math.abs(sample) > 300
  const spoken = samples.subarray(Math.max(0, samples.findIndex(isLoud) - 400), samples.findLastIndex(isLoud) + 800)
  return Float32Array.from(spoken, (sample) => sample / 32767)
}
