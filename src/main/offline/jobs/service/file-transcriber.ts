import type { TranscriptionResult } from '@bridge/namespaces/offline/transcribe'
import type { Db } from '@main/database/statements'
import type { LocalTranscriptionActivity } from '@main/offline/activity/activity'
import { recordLocalPace } from '@main/offline/activity/pace'
import { resolveLanguageModel } from '@main/offline/engine/language-model'
import { runTranscribeWithCancelBridge } from './cancel-bridge'
import { type ModelChoice, requireSpeechModelPath, resolveHubDiarizationModelPath } from './models'
import { preTranscode, type SourceAudio } from './pre-transcode'
import { type FileProgress, shareProgressBar } from './progress-bar'
import type { OfflineTranscriptionService } from './transcription-service'

export interface FileTranscription extends ModelChoice, SourceAudio {
  language?: string | null
  beamSize?: number
  onProgress(progress: FileProgress): void
}

interface Needs {
  db: Db
  service: OfflineTranscriptionService
  activity: LocalTranscriptionActivity
  /** Unloads the language model if the speech model needs its video memory. */
  makeRoomFor(sttModelId: string): Promise<void>
}

/** Takes any audio or video file and model ids to the transcription service. */
export class FileTranscriber {
  constructor(private readonly needs: Needs) {}

  async transcribe(file: FileTranscription): Promise<{ result: TranscriptionResult; workingAudioPath: string }> {
    const { db, service, activity } = this.needs
    const startedAt = performance.now()
    const generalModelPath = requireSpeechModelPath(db, file.sttModelId)
    const ofLanguage = resolveLanguageModel(db, file.language)
    const models = {
      sttModelPath: ofLanguage?.modelPath ?? generalModelPath,
      fallbackModelPath: ofLanguage ? generalModelPath : undefined,
      diarizationModelPath: resolveHubDiarizationModelPath(db, file),
    }
    const bar = shareProgressBar(file.onProgress)
    activity.beginLocalTranscription()
    try {
      const audioPath = await preTranscode(file, bar.onConversion)
      await this.needs.makeRoomFor(ofLanguage?.modelId ?? file.sttModelId)
      const request = { ...models, audioPath, language: file.language ?? undefined, beamSize: file.beamSize }
      const result = await runTranscribeWithCancelBridge(service, file.signal, request, bar.onTranscription)
      recordLocalPace({ audioSec: result.duration_seconds, workMs: performance.now() - startedAt })
      return { result, workingAudioPath: audioPath }
    } finally {
      activity.endLocalTranscription()
    }
  }
}
