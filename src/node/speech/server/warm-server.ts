import { readFile } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import { AppError, errorCode } from '@shared/errors'
import type { Seconds } from '@shared/time/durations'
import { resolveDecodeTimeoutMs } from '../decode-timeout'
import { engineLanguage } from '../language'
import { RunningDecodes } from '../running-decodes'
import type { WhisperTranscribeOptions, WhisperTranscribeResult, WhisperTranscriber } from '../transcriber'
import { buildSilenceWav, durationSecondsFromWav } from '../window-wav'
import { MIN_DTW_WINDOW_SEC } from '../words/dtw'
import { buildWarmServerSpawnArgs } from './arguments'
import { WarmServerDecodeTimeoutError } from './errors'
import { postWindow, SERVER_HOST, type ServerAddress } from './requests'
import type { ServerProcess } from './server-process'
import { ServerSupervisor, type SupervisorOptions } from './supervisor'
import { parseWhisperVerboseJson, parseWhisperVerboseJsonLanguage } from './verbose-json'

/** A dying server breaks the connection a moment before we hear of its exit. */
const EXIT_NOTICE_MS = 250

export interface WarmServerOptions extends SupervisorOptions {
  fastGreedyDecode?: boolean
  /** Turns voice-activity detection on. Word times then count in the audio without its silence. */
  vadModelPath?: string | null
  dtwPreset?: string | null
  threadCount?: number
  /** Returns `local_decode_timeout_sec`. */
  readTimeoutSetting?(): string | null | undefined
}

/** Keeps one `whisper-server` running, so that the model is loaded once for all the windows of a session. */
export class WarmWhisperServerTranscriber implements WhisperTranscriber {
  #supervisor: ServerSupervisor | null = null
  readonly #decodes = new RunningDecodes()

  constructor(private readonly options: WarmServerOptions) {}

  /** Rejects with `WarmServerStartError`. */
  async load(modelPath: string): Promise<void> {
    const { fastGreedyDecode = false, vadModelPath = null, dtwPreset = null, threadCount } = this.options
    const input = { modelPath, host: SERVER_HOST, fastGreedyDecode, vadModelPath, dtwPreset, threadCount }
    const previous = this.#supervisor
    const buildArgs = (address: ServerAddress) => buildWarmServerSpawnArgs({ ...input, ...address })
    this.#supervisor = new ServerSupervisor(this.options, buildArgs)
    await Promise.all([previous?.shutDown(), this.#supervisor.start()])
  }

  async transcribe(wavPath: string, opts: WhisperTranscribeOptions = {}): Promise<WhisperTranscribeResult> {
    const json = await this.postInferenceVerboseJson(wavPath, opts.language ?? 'auto')
    const languages = [opts.language, parseWhisperVerboseJsonLanguage(json)].map(engineLanguage)
    return {
      language: languages.find((code) => code !== 'auto') ?? 'en',
      duration_seconds: await durationSecondsFromWav(wavPath),
      segments: parseWhisperVerboseJson(json),
    }
  }

  /**
   * A dead server is respawned first. Every error concerns this window only, except for
   * `WarmServerRespawnBudgetExhaustedError`.
   */
  async postInferenceVerboseJson(wavPath: string, language: string): Promise<string> {
    const supervisor = this.#supervisor
    if (!supervisor) throw new AppError('NO_MODEL', 'load() must be called before a window is decoded')
    return this.#decodes.run(async (signal) => {
      const server = await supervisor.acquire()
      const windowSec = await durationSecondsFromWav(wavPath)
      const wav = padToMinimum(await readFile(wavPath), windowSec)
      const timeoutMs = resolveDecodeTimeoutMs(windowSec, this.options.readTimeoutSetting?.())
      const timeLimit = AbortSignal.timeout(timeoutMs)
      try {
        const eitherSignal = AbortSignal.any([signal, timeLimit])
        const json = await postWindow(server.address, wav, engineLanguage(language), eitherSignal)
        supervisor.recordSuccess()
        return json
      } catch (error) {
        if (signal.aborted || !timeLimit.aborted) return rethrowAfterExit(error, server)
        supervisor.killWedged(server, windowSec)
        throw new WarmServerDecodeTimeoutError('stalled', timeoutMs, windowSec)
      }
    })
  }

  /** The server stays loaded. */
  cancel(): boolean {
    return this.#decodes.cancel()
  }

  /** Every later decode rejects. */
  async unload(): Promise<void> {
    this.cancel()
    await this.#supervisor?.shutDown()
  }
}

/** So that the next decode finds the server dead and respawns it, and does not fail on the closed port. */
async function rethrowAfterExit(error: unknown, server: ServerProcess): Promise<never> {
  if (errorCode(error) === 'NETWORK_ERROR') await Promise.race([server.exited, sleep(EXIT_NOTICE_MS)])
  throw error
}

function padToMinimum(wav: Uint8Array, windowSec: Seconds): Uint8Array {
  if (windowSec >= MIN_DTW_WINDOW_SEC) return wav
  const padded = buildSilenceWav(MIN_DTW_WINDOW_SEC)
  padded.set(wav.subarray(WAV_HEADER_BYTES, padded.length), WAV_HEADER_BYTES)
  return padded
}
