import { randomUUID } from 'node:crypto'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { OwnModels } from '@cloud/areas/downloads/own-models'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { Refusal } from '@cloud/http/refusal'
import { FfmpegError, runFfmpegAt } from '@node/processes/ffmpeg'
import { type MeasuredVoice, measureVoice } from '@node/speakers/measure-voice'
import { SPEECH_WAV_ARGS } from '@node/speech/wav-file'
import type { InstalledModels } from '@shared/cloud/local-service'
import { LONGEST_VOICE_SAMPLE, SHORTEST_VOICE_SAMPLE } from '@shared/cloud/voices'
import { VOICEPRINT_MODEL_ID } from '@shared/live-speakers/params'
import { MINUTE, type Seconds } from '@shared/time/durations'
import * as z from 'zod'

/** A form's field that holds a recording. */
export const soundFile = z.instanceof(File, { message: 'must be a recording' })

const LEAST_SPEECH: Seconds = 3
/** A recorder stops a little before or after the time that it shows. */
const LENGTH_TOLERANCE: Seconds = 0.5

interface MeterNeeds {
  workDir: string
  findModels(): InstalledModels
  ownModels: OwnModels
}

/** Measures the voice in a recording of any format. */
export class VoiceMeter {
  constructor(private readonly needs: MeterNeeds) {}

  async requireModel(): Promise<string> {
    const { findModels, ownModels } = this.needs
    const model = findModels().voiceModel ?? (await ownModels.find(VOICEPRINT_MODEL_ID))
    if (model) return model
    throw new Refusal(
      503,
      'NO_VOICE_MODEL',
      'Voices are compared on this computer, and the model for that could not be downloaded. Try again later.',
    )
  }

  /** In a worker of its own. A file without sound has no voice. */
  async measure(sound: File): Promise<MeasuredVoice> {
    const model = await this.requireModel()
    const folder = join(this.needs.workDir, `voice-${randomUUID()}`)
    const [received, wav] = [join(folder, 'received'), join(folder, 'voice.wav')]
    try {
      await mkdir(folder, { recursive: true })
      await writeFile(received, await sound.bytes())
      const args = ['-i', received, '-t', `${LONGEST_VOICE_SAMPLE}`, '-vn', ...SPEECH_WAV_ARGS, wav]
      await runFfmpegAt(this.needs.findModels().ffmpeg, args, { timeoutMs: MINUTE })
      return await measureVoice(wav, model)
    } catch (error) {
      if (!(error instanceof FfmpegError)) throw error
      console.warn('[Cloud]', error.message)
      return { seconds: 0, speechSeconds: 0, vector: null }
    } finally {
      await rm(folder, { recursive: true, force: true, maxRetries: 5 })
    }
  }
}

/** Returns the key of the object. */
export async function storeSound(storage: ObjectStorage, sound: File): Promise<string> {
  const key = storage.newKey(sound.name)
  await storage.put(key, sound.stream())
  return key
}

/** For a recording that somebody made to have their voice known. */
export function requireVoice({ seconds, speechSeconds, vector }: MeasuredVoice): number[] {
  if (speechSeconds > 0 && seconds < SHORTEST_VOICE_SAMPLE - LENGTH_TOLERANCE) {
    const message = `A recording of your voice takes ${SHORTEST_VOICE_SAMPLE} seconds or more.`
    throw new Refusal(400, 'AUDIO_TOO_SHORT', message)
  }
  if (vector && speechSeconds >= LEAST_SPEECH) return vector
  throw new Refusal(400, 'NO_VOICE', 'Nobody is heard in this recording.')
}
