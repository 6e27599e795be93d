import { createLogger } from '@node/log'
import { RunningDecodes } from '@node/speech/running-decodes'
import { WarmServerRespawnBudgetExhaustedError } from '@node/speech/server/errors'
import { WarmServerWordDecoder } from '@node/speech/server/server-word-decoder'
import type { WordDecodeResult, WordDecoder } from '@node/speech/words/word-decoder'
import { AppError, errorMessage } from '@shared/errors'
import { WarmWordDecoder } from './cli-word-decoder'
import { recordLiveDecodeMode, recordMidSessionDegrade } from './decode-mode'
import { chooseDtwPreset, readWarmServerOptions } from './engine-settings'
import { asLiveDecode, type LiveDecoderNeeds } from './needs'

const log = createLogger('live-word-decoder')

/** Returns a new decoder for one session, not yet loaded. */
export function createLiveWordDecoder(needs: LiveDecoderNeeds): FallbackWordDecoder {
  const warm = new WarmServerWordDecoder({ ...readWarmServerOptions(needs), chooseDtwPreset })
  return new FallbackWordDecoder(needs, warm, new WarmWordDecoder(needs.hardware))
}

/**
 * Decodes on the warm server, and with the cold program when the server can't start or keeps dying. It never goes
 * back: that would load a model again and again on a graphics card that is short of memory.
 */
export class FallbackWordDecoder implements WordDecoder {
  #mode: 'warm' | 'cold' | null = null
  #modelPath: string | null = null
  /** The one attempt to switch in mid-session. It stays rejected when it failed. */
  #switching: Promise<void> | null = null
  readonly #decodes = new RunningDecodes()

  constructor(
    private readonly needs: LiveDecoderNeeds,
    private readonly warm: WordDecoder,
    private readonly cold: WordDecoder,
  ) {}

  async load(modelPath: string): Promise<void> {
    this.#modelPath = modelPath
    const mode = await this.warm.load(modelPath).then(
      () => 'warm' as const,
      async (error: unknown) => {
        log.warn(`the warm server did not start: ${errorMessage(error)}`)
        await this.cold.load(this.#requireModel())
        return 'cold' as const
      },
    )
    this.#requireModel()
    this.#mode = mode
    recordLiveDecodeMode(mode === 'warm' ? 'warm-server-words' : 'cold-cli-words')
  }

  getActiveMode(): 'warm' | 'cold' | null {
    return this.#mode
  }

  decodeWindowWords(...window: Parameters<WordDecoder['decodeWindowWords']>): Promise<WordDecodeResult> {
    const decode = async (signal: AbortSignal) => {
      this.#requireModel()
      if (this.#mode === 'warm' && !this.#switching) {
        try {
          return await this.warm.decodeWindowWords(...window)
        } catch (error) {
          if (!(error instanceof WarmServerRespawnBudgetExhaustedError)) throw error
          this.#switching ??= this.#switchToCold(error)
        }
      }
      await this.#switching
      signal.throwIfAborted()
      return this.cold.decodeWindowWords(...window)
    }
    return asLiveDecode(this.needs, () => this.#decodes.run(decode))
  }

  cancel(): boolean {
    const wasRunning = this.#decodes.cancel()
    return (this.#mode === 'cold' ? this.cold : this.warm).cancel() || wasRunning
  }

  async unload(): Promise<void> {
    this.#decodes.cancel()
    this.#mode = null
    this.#modelPath = null
    await Promise.all([this.warm.unload(), this.cold.unload()])
  }

  async #switchToCold(exhaustion: WarmServerRespawnBudgetExhaustedError): Promise<void> {
    const { message: reason, consecutiveRespawns, sessionRespawns, lastExit } = exhaustion
    await this.cold.load(this.#requireModel()).catch((cause: unknown) => {
      throw new AppError('ENGINE_FAILED', `${reason}; the cold decoder failed too: ${errorMessage(cause)}`, { cause })
    })
    this.#requireModel()
    this.#mode = 'cold'
    recordMidSessionDegrade({ to: 'cold-cli-words', reason, consecutiveRespawns, sessionRespawns, lastExit })
  }

  /** Throws after `unload`, so that nothing is loaded for a session that has ended. */
  #requireModel(): string {
    if (this.#modelPath === null) throw new AppError('NO_MODEL', 'load() must be called before a window is decoded')
    return this.#modelPath
  }
}
