/*
 * Chooses a speech engine for a recording and keeps hold of the recognizers that are open.
 * `nameFor` and `open` go through the same choice, so both refuse for the same reasons. A choice
 * is a name and a deferred `create`, so asking for a name starts nothing. An opened recognizer
 * stays in a shared set until it is closed, and `stop` raises a flag and closes whatever the set
 * holds.
 */
import { randomUUID } from 'node:crypto'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { Refusal } from '@cloud/http/refusal'
import { measureFreeCores } from '@node/free-cores'
import { engineLanguage } from '@node/speech/language'
import type { InstalledModels } from '@shared/cloud/local-service'
import { LANGUAGE_NOT_RECOGNIZED, NO_SPEECH_RECOGNIZER } from '@shared/cloud/speech'
import { errorMessage } from '@shared/errors'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import type { SpeechEngine } from './engine'
import { EngineRecognizer } from './engine-recognizer'
import { createPocketsphinx, hasPocketsphinx, POCKETSPHINX } from './pocketsphinx'
import type { Recognizer, Speech } from './recognizer'
import type { SourceEngine } from './source-engine'
import { createWhisper, whisperName } from './whisper'

export interface SpeechOptions {
  threadCount?: number
  /** The folder that pocketsphinx is installed under. */
  pocketsphinxPrefix?: string
}

interface SpeechNeeds extends SpeechOptions {
  workDir: string
  sourceEngine: SourceEngine
  findModels(): InstalledModels
}

interface Choice {
  name: string
  create(isLive: boolean): Promise<SpeechEngine>
}

/** Half of the cores stay free for the application, which may be recording. */
export function chooseThreadCount(cores: number, freeCores: number): number {
  // With 5 cores the cap is 3: 2.4 free cores give 2 threads, and 0.3 round to 0, which the lower
  // bound lifts to 1.
  return Math.max(1, Math.min(Math.ceil(cores / 2), Math.round(freeCores)))
}

/** Whisper when this computer has it, else pocketsphinx. What is installed is looked up anew for each recording. */
export class InstalledSpeech implements Speech {
  readonly #open = new Set<Recognizer>()
  #isStopped = false

  constructor(private readonly needs: SpeechNeeds) {}

  nameFor(language: string | null): string {
    return this.#choose(engineLanguage(language)).name
  }

  usesPocketsphinx(): boolean {
    // Any language would do here: it is handed on to whisper but plays no part in finding it.
    return !this.#findWhisper('auto') && hasPocketsphinx(this.#prefix)
  }

  async open(language: string | null, { isLive = false } = {}): Promise<Recognizer> {
    // Outside the `try`, so a refusal from the choice keeps its own 409 code.
    const engine = await this.#choose(engineLanguage(language)).create(isLive)
    const folder = join(this.needs.workDir, randomUUID())
    const recognizer: Recognizer = new EngineRecognizer(engine, folder, () => this.#open.delete(recognizer))
    // Added before the start, which may take long, so that a `stop` in the meantime closes this
    // one too.
    this.#open.add(recognizer)
    try {
      // Catches a `stop` that came while the engine was being created and could not yet find this
      // recognizer in the set. Nothing is awaited between the add and this check, so one of the
      // two takes effect.
      if (this.#isStopped) throw new Error('the service is stopping')
      await engine.start?.()
      return recognizer
    } catch (error) {
      await recognizer.close()
      throw new Refusal(502, 'SPEECH_ENGINE_FAILED', `The speech engine did not start: ${errorMessage(error)}`)
    }
  }

  async stop(): Promise<void> {
    this.#isStopped = true
    // Spread into an array first, because closing a recognizer takes it out of the set.
    await Promise.all([...this.#open].map((recognizer) => recognizer.close()))
  }

  get #prefix(): string {
    return this.needs.pocketsphinxPrefix ?? '/usr'
  }

  #choose(language: string): Choice {
    const whisper = this.#findWhisper(language)
    if (whisper) return whisper
    if (!hasPocketsphinx(this.#prefix)) {
      throw new Refusal(409, NO_SPEECH_RECOGNIZER, FAILURE_SENTENCES.cloudSpeechMissing)
    }
    // `auto` passes as well, and the sound is then decoded as English.
    if (language !== 'en' && language !== 'auto') {
      throw new Refusal(409, LANGUAGE_NOT_RECOGNIZED, FAILURE_SENTENCES.cloudSpeechOnlyEnglish)
    }
    return { name: POCKETSPHINX, create: async () => createPocketsphinx(this.#prefix) }
  }

  #findWhisper(language: string): Choice | null {
    const { whisperServer: program, speechModel: model } = this.needs.findModels()
    if (!program || !model) return null
    const create = async (isLive: boolean) => {
      await this.needs.sourceEngine.unpackIfNeeded(program)
      // The free cores are measured when a recording opens, and not at all when a thread count was
      // given.
      const threadCount = this.needs.threadCount ?? chooseThreadCount(availableParallelism(), await measureFreeCores())
      return createWhisper({ program, model, language, threadCount, isLive })
    }
    return { name: whisperName(model), create }
  }
}
