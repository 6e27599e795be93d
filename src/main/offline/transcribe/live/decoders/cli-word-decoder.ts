import { readFile, rm } from 'node:fs/promises'
import { getSetting } from '@main/database/settings'
import { isEngineInstalled } from '@main/offline/engine/paths'
import { resolveDecodeTimeoutMs } from '@node/speech/decode-timeout'
import { parseWhisperJson } from '@node/speech/json-output'
import { engineLanguage } from '@node/speech/language'
import { RunningDecodes } from '@node/speech/running-decodes'
import { durationSecondsFromWav } from '@node/speech/window-wav'
import { buildDtwFlags, MIN_DTW_WINDOW_SEC } from '@node/speech/words/dtw'
import { parseWhisperJsonWords } from '@node/speech/words/parse-words'
import type { WordDecodeResult, WordDecoder } from '@node/speech/words/word-decoder'
import { AppError } from '@shared/errors'
import { readTuningSettings, resolveCpuThreads } from '@shared/models/tuning'
import { SECOND } from '@shared/time/durations'
import { DecodeThreads } from '../../whisper/decode-threads'
import { missingOutputError, WhisperCli } from '../../whisper/whisper-cli'
import { chooseDtwPreset, readTimeoutSetting } from './engine-settings'
import type { LiveDecoderNeeds } from './needs'

const MODEL_LOAD_ALLOWANCE_MS = 15 * SECOND

interface WordDecodeArgsInput {
  modelPath: string
  wavPath: string
  threadCount: number
  /** A code that whisper knows, or `auto`. */
  language: string
  dtwPreset?: string | null
}

type Loaded = Pick<WordDecodeArgsInput, 'modelPath' | 'dtwPreset'> & { cli: WhisperCli; threads: DecodeThreads }

function buildWordDecodeArgs({ modelPath, wavPath, threadCount, language, dtwPreset }: WordDecodeArgsInput) {
  const greedy = ['-bo', '1', '-bs', '1', '-mc', '0']
  const input = ['-m', modelPath, '-f', wavPath, '-ojf', '-t', String(threadCount)]
  return [...input, ...greedy, '-l', language, ...buildDtwFlags(dtwPreset)]
}

/** The cold decoder: one `whisper-cli` for each window. Only its settings stay warm; the model is loaded every time. */
export class WarmWordDecoder implements WordDecoder {
  #loaded: Loaded | null = null
  readonly #decodes = new RunningDecodes()

  constructor(private readonly hardware: LiveDecoderNeeds['hardware']) {}

  async load(modelPath: string): Promise<void> {
    if (!isEngineInstalled()) throw new AppError('ENGINE_MISSING', 'WarmWordDecoder: whisper-cli binary not installed')
    const limit = resolveCpuThreads(await this.hardware.describeMachine(), readTuningSettings(getSetting))
    const threads = new DecodeThreads(limit, this.hardware)
    this.#loaded = { cli: new WhisperCli('live-cli'), modelPath, threads, dtwPreset: chooseDtwPreset(modelPath) }
  }

  async decodeWindowWords(wavPath: string, _prompt: string, language: string): Promise<WordDecodeResult> {
    const loaded = this.#loaded
    if (!loaded) throw new AppError('NO_MODEL', 'load() must be called before a window is decoded')
    return this.#decodes.run((signal) => decodeWindow(loaded, wavPath, engineLanguage(language), signal))
  }

  cancel(): boolean {
    return this.#decodes.cancel()
  }

  async unload(): Promise<void> {
    this.cancel()
    this.#loaded = null
  }
}

/** A crash, or an end without output, rejects: read as silence it would get real speech trimmed away. */
async function decodeWindow(loaded: Loaded, wavPath: string, language: string, signal: AbortSignal) {
  const windowSec = await durationSecondsFromWav(wavPath)
  const dtwPreset = windowSec < MIN_DTW_WINDOW_SEC ? null : loaded.dtwPreset
  const timeoutMs = resolveDecodeTimeoutMs(windowSec, readTimeoutSetting()) + MODEL_LOAD_ALLOWANCE_MS
  const timeLimit = AbortSignal.timeout(timeoutMs)
  const jsonPath = `${wavPath}.json`
  try {
    await loaded.threads.use(1, (threadCount) => {
      const args = buildWordDecodeArgs({ modelPath: loaded.modelPath, wavPath, threadCount, language, dtwPreset })
      return loaded.cli.run(args, AbortSignal.any([signal, timeLimit]))
    })
    const json = await readFile(jsonPath, 'utf8').catch(() => '')
    const output = parseWhisperJson(json)
    if (!output) throw missingOutputError()
    return { ...parseWhisperJsonWords(json, windowSec), language: output.language ?? language }
  } catch (error) {
    throw timeLimit.aborted ? new AppError('TIMEOUT', `whisper-cli took over ${timeoutMs} ms for one window`) : error
  } finally {
    await rm(jsonPath, { force: true })
  }
}
