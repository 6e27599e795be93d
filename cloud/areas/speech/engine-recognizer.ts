import { mkdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { buildWindowWav, SAMPLING_RATE } from '@node/speech/window-wav'
import { AppError } from '@shared/errors'
import type { Seconds } from '@shared/time/durations'
import { clampTo, roundToMillisecond, type TimeSpan } from '@shared/time/spans'
import type { SpeechEngine } from './engine'
import type { RecognizedSpeech, Recognizer } from './recognizer'

/** Below this no voice is left to hear, and both engines invent words. */
const SILENT_PEAK = 64
/** Whisper refuses less than a second. */
const MIN_SAMPLES = 1.1 * SAMPLING_RATE

/** A word that is stamped in a pause ends about where the speech begins. */
const LOOK_AHEAD: Seconds = 0.15
/** Of the word's loudest sample. */
const ONSET_SHARE = 0.05

/** Hands an engine its windows in turn, as files in a folder of its own. */
export class EngineRecognizer implements Recognizer {
  readonly name: string
  readonly canDecodeRepeatedly: boolean
  #lastDecode: Promise<unknown> = Promise.resolve()
  #closing: Promise<void> | null = null

  constructor(
    private readonly engine: SpeechEngine,
    private readonly folder: string,
    private readonly onClosed: () => void,
  ) {
    this.name = engine.name
    this.canDecodeRepeatedly = engine.canDecodeRepeatedly
  }

  decode(pcm: Uint8Array): Promise<RecognizedSpeech> {
    const sampleCount = pcm.length >> 1
    const samples = new Int16Array(Math.max(sampleCount, Math.ceil(MIN_SAMPLES)))
    new Uint8Array(samples.buffer).set(pcm.subarray(0, sampleCount * 2))
    const result = this.#lastDecode.then(() => this.#decode(samples, sampleCount / SAMPLING_RATE))
    this.#lastDecode = result.catch(() => {})
    return result
  }

  close(): Promise<void> {
    this.#closing ??= this.#close().finally(this.onClosed)
    return this.#closing
  }

  async #decode(samples: Int16Array, seconds: number): Promise<RecognizedSpeech> {
    if (this.#closing) throw new AppError('CANCELLED', 'The recognizer was closed')
    if (samples.every((sample) => Math.abs(sample) < SILENT_PEAK)) return { words: [], language: null }
    const wavPath = join(this.folder, 'window.wav')
    await mkdir(this.folder, { recursive: true })
    await writeFile(wavPath, buildWindowWav(samples))
    const { words, language } = await this.engine.decodeFile(wavPath)
    const within = (time: number) => clampTo({ start: 0, end: seconds }, time)
    const inWindow = words.map((word) => ({ ...word, start: within(word.start), end: within(word.end) }))
    return { words: startAtOnsets(inWindow, samples), language }
  }

  async #close(): Promise<void> {
    await this.engine.stop()
    await this.#lastDecode
    await rm(this.folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** Whisper lets the words after a pause begin anywhere in it, up to a second early. Moves each to where its sound begins. */
export function startAtOnsets<Word extends TimeSpan>(words: Word[], samples: Int16Array): Word[] {
  let previousStart = 0
  return words.map((word) => {
    const sound = samples.subarray(word.start * SAMPLING_RATE, (word.end + LOOK_AHEAD) * SAMPLING_RATE)
    const peak = sound.reduce((loudest, sample) => Math.max(loudest, Math.abs(sample)), 0)
    const onset = sound.findIndex((sample) => Math.abs(sample) > peak * ONSET_SHARE)
    const start = Math.max(previousStart, roundToMillisecond(word.start + Math.max(0, onset) / SAMPLING_RATE))
    previousStart = start
    return { ...word, start, end: Math.max(start, word.end) }
  })
}
