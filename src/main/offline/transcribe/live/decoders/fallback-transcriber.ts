/*
 * Transcribes the chunks of a live session on a warm whisper server, or with a cold program if
 * that server can't start. `load` makes the choice and keeps the chosen engine in one field, on
 * which transcribing, cancelling and unloading then work. The fallback belongs to loading alone:
 * an error from a later chunk goes to the caller and changes no engine. Each chunk runs as a live
 * decode, which holds the arbiter until it settles.
 */
import { getSileroVadModelPath } from '@main/offline/engine/paths'
import { createLogger } from '@node/log'
import { WarmServerStartError } from '@node/speech/server/errors'
import { WarmWhisperServerTranscriber } from '@node/speech/server/warm-server'
import type { WhisperTranscribeOptions, WhisperTranscribeResult, WhisperTranscriber } from '@node/speech/transcriber'
import { AppError } from '@shared/errors'
import { WhisperCliTranscriber } from '../../whisper/whisper-cli-transcriber'
import { recordLiveDecodeMode } from './decode-mode'
import { readWarmServerOptions } from './engine-settings'
import { asLiveDecode, type LiveDecoderNeeds } from './needs'

const log = createLogger('live-transcriber')

export function createLiveTranscriber(needs: LiveDecoderNeeds): FallbackLiveTranscriber {
  return new FallbackLiveTranscriber(needs)
}

/** Transcribes live chunks on the warm server, or with the cold program when the server can't start. */
class FallbackLiveTranscriber implements WhisperTranscriber {
  #engine: WhisperTranscriber | null = null

  constructor(private readonly needs: LiveDecoderNeeds) {}

  async load(modelPath: string): Promise<void> {
    // A second load first ends the engine of the previous one, so two are not held side by side.
    await this.unload()
    const options = { ...readWarmServerOptions(this.needs), vadModelPath: getSileroVadModelPath() }
    const warm = new WarmWhisperServerTranscriber(options)
    // Set before the load, so that `cancel` and `unload` can reach a server that is still
    // starting.
    this.#engine = warm
    try {
      await warm.load(modelPath)
      recordLiveDecodeMode('warm-server-segments')
    } catch (error) {
      // The field no longer holds this server when an unload or another load came in meanwhile.
      // The error is then passed on, and no cold program is loaded for a session that has ended.
      if (!(error instanceof WarmServerStartError) || this.#engine !== warm) throw error
      log.warn(`the warm server did not start: ${error.message}`)
      await this.#loadCold(modelPath)
    }
  }

  async transcribe(audioPath: string, opts?: WhisperTranscribeOptions): Promise<WhisperTranscribeResult> {
    // Kept in a local variable, so the chunk stays with the engine it began on.
    const engine = this.#engine
    if (!engine) throw new AppError('NO_MODEL', 'load() must be called before a chunk is transcribed')
    return asLiveDecode(this.needs, () => engine.transcribe(audioPath, opts))
  }

  cancel(): boolean {
    return this.#engine?.cancel?.() ?? false
  }

  async unload(): Promise<void> {
    const engine = this.#engine
    // Has to come before the field is cleared, because `cancel` finds the engine through it.
    this.cancel()
    this.#engine = null
    await engine?.unload()
  }

  async #loadCold(modelPath: string): Promise<void> {
    // While the cold program loads, and after it failed to, a chunk is refused with `NO_MODEL` and
    // does not go to the dead server.
    this.#engine = null
    const cold = new WhisperCliTranscriber(this.needs.hardware)
    await cold.load(modelPath)
    this.#engine = cold
    recordLiveDecodeMode('cold-cli-segments')
  }
}
