/** The recognizer that Debian ships. It needs no download, but knows only English and writes no punctuation. */
import { existsSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { runProgram } from '@node/processes/run'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import { MINUTE } from '@shared/time/durations'
import { roundToMillisecond } from '@shared/time/spans'
import type { SpeechEngine } from './engine'
import type { RecognizedWord } from './recognizer'

export const POCKETSPHINX = 'pocketsphinx'

const PROGRAM = 'bin/pocketsphinx_batch'
const MODEL = 'share/pocketsphinx/model/en-us'

export function hasPocketsphinx(prefix: string): boolean {
  return existsSync(join(prefix, PROGRAM)) && existsSync(join(prefix, MODEL, 'en-us.lm.bin'))
}

/** `prefix` is the folder that it is installed under, such as `/usr`. */
export function createPocketsphinx(prefix: string): SpeechEngine {
  const stopped = new AbortController()
  const model = join(prefix, MODEL)
  return {
    name: POCKETSPHINX,
    canDecodeRepeatedly: false,
    stop: async () => stopped.abort(),

    async decodeFile(wavPath) {
      const [listPath, wordsPath] = [`${wavPath}.list`, `${wavPath}.ctm`]
      await writeFile(listPath, `${basename(wavPath, '.wav')}\n`)
      const args = [
        ...['-hmm', join(model, 'en-us'), '-lm', join(model, 'en-us.lm.bin')],
        ...['-dict', join(model, 'cmudict-en-us.dict')],
        ...['-adcin', 'yes', '-adchdr', String(WAV_HEADER_BYTES), '-cepdir', dirname(wavPath), '-cepext', '.wav'],
        ...['-ctl', listPath, '-ctm', wordsPath],
        // With silence removed, the times of the words would count in what is left.
        ...['-remove_silence', 'no', '-maxhmmpf', '3000'],
      ]
      const options = { timeoutMs: 5 * MINUTE, signal: stopped.signal, graceMs: 0, maxOutputLength: 300 }
      const { exitCode, stderr } = await runProgram(join(prefix, PROGRAM), args, options)
      if (exitCode !== 0) throw new Error(`pocketsphinx ended with code ${exitCode}: ${stderr.trim()}`)
      return { words: parseWords(await readFile(wordsPath, 'utf8')), language: 'en' }
    },
  }
}

/** A line holds file, channel, start, length, word and confidence. Noises are in brackets. */
function parseWords(ctm: string): RecognizedWord[] {
  return [...ctm.matchAll(/^\S+ \S+ ([\d.]+) ([\d.]+) ([^\s<[+(]+)\S* ([\d.]+)$/gm)].map(
    ([, start, length, text = '', confidence]) => ({
      text,
      start: Number(start),
      end: roundToMillisecond(Number(start) + Number(length)),
      confidence: Math.min(1, Number(confidence)),
    }),
  )
}
