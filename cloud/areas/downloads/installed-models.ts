/** The engines and models on this computer. The application names them; run alone, `modelsSource` has them. */

import { existsSync, readFileSync } from 'node:fs'
import { totalmem } from 'node:os'
import { join } from 'node:path'
import type { LiveSpeakerModels } from '@node/speakers/live/voice-worker'
import { INSTALLED_MODELS_FILE, type InstalledModels } from '@shared/cloud/local-service'
import { VOICEPRINT_MODEL_ID } from '@shared/live-speakers/params'
import { SILERO_ONNX } from '@shared/models/engine-files'
import { isLanguageWhisperModelId } from '@shared/models/speech-models'
import { parseJsonAs } from '@shared/schemas'
import { resolveSpeakerEmbeddingId, SPEAKER_SEGMENTATION_MODEL_ID } from '@shared/speakers/speaker-models'
import * as z from 'zod'
import { type CatalogueEntry, listSourceModels } from './manifest'
import type { DownloadSources } from './sources'

/** A file may have been deleted since it was named. */
const file = z.string().refine(existsSync)
const fileOrNull = file.nullable().catch(null)

const installedModels = z.object({
  languageModel: fileOrNull,
  otherLanguageModels: z.array(z.string()).catch([]),
  speechModel: fileOrNull,
  whisperServer: fileOrNull,
  speakerModels: z.object({ segmentation: file, embedding: file }).nullable().catch(null),
  voiceModel: fileOrNull,
  ffmpeg: z.string().catch('ffmpeg'),
  linkDownloader: fileOrNull,
})

/** `sourceWhisperServer` is where the engine that goes with `modelsSource` is, or will be once it is unpacked. */
export function findInstalledModels(
  dataDir: string,
  modelsSource: string | undefined,
  sourceWhisperServer: string | null = null,
): InstalledModels {
  const none = installedModels.parse({})
  const path = join(dataDir, INSTALLED_MODELS_FILE)
  if (existsSync(path)) return parseJsonAs(installedModels, readFileSync(path, 'utf8')) ?? none
  return modelsSource ? { ...none, ...findInSource(modelsSource), whisperServer: sourceWhisperServer } : none
}

/** The one for everybody who has chosen none comes first. */
export function listLanguageModels({ languageModel, otherLanguageModels }: InstalledModels): string[] {
  return [...(languageModel ? [languageModel] : []), ...otherLanguageModels.filter(existsSync)]
}

/** Null unless both are there. Set-up has built the one that finds speech. */
export function findLiveSpeakerModels(
  { voiceModel: embeddingModel }: InstalledModels,
  { modelsSource, engineDir }: DownloadSources,
): LiveSpeakerModels | null {
  const vadModel = [modelsSource, engineDir].flatMap((dir) => (dir ? join(dir, SILERO_ONNX.name) : [])).find(existsSync)
  return vadModel && embeddingModel ? { vadModel, embeddingModel, embeddingId: VOICEPRINT_MODEL_ID } : null
}

function findInSource(modelsSource: string) {
  const models = listSourceModels(modelsSource)
  const pathOf = (model?: CatalogueEntry) => (model ? join(modelsSource, model.filename) : null)
  const pathOfId = (id: string | null) => pathOf(models.find((model) => model.id === id))
  const speechModels = models.filter(({ kind, id }) => kind === 'transcription' && !isLanguageWhisperModelId(id))
  const segmentation = pathOfId(SPEAKER_SEGMENTATION_MODEL_ID)
  const embedding = pathOfId(resolveSpeakerEmbeddingId(null, (id) => pathOfId(id) !== null))
  const languageModels = models.filter(({ kind }) => kind === 'llm')
  const languageModel = largestThatFits(languageModels)
  return {
    languageModel: pathOf(languageModel),
    otherLanguageModels: languageModels.flatMap((model) => (model === languageModel ? [] : (pathOf(model) ?? []))),
    speechModel: pathOf(largestThatFits(speechModels)),
    speakerModels: segmentation && embedding ? { segmentation, embedding } : null,
    voiceModel: pathOfId(VOICEPRINT_MODEL_ID),
  }
}

/** The smallest one when the memory allows none. */
function largestThatFits(models: CatalogueEntry[]): CatalogueEntry | undefined {
  const sorted = models.toSorted((a, b) => a.recommended_ram_gb - b.recommended_ram_gb)
  return sorted.findLast((entry) => entry.recommended_ram_gb * 1e9 <= totalmem()) ?? sorted[0]
}
