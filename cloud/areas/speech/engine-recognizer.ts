import { mkdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { buildWindowWav, SAMPLING_RATE } from '@node/speech/window-wav'
import { AppError } from '@shared/errors'
import { clampTo } from '@shared/time/spans'
import type { SpeechEngine } from './engine'
import type { RecognizedSpeech, Recognizer } from './recognizer'
import { startAtOnsets } from './word-onsets'

/** Below this no voice is left to hear, and both engines invent words. */
const SILENT_PEAK = 64
/** Whisper refuses less than a second. */
const MIN_SAMPLES = 1.1 * SAMPLING_RATE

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
    await rm(this.folder, { recursive: true, force: true })
  }
}
