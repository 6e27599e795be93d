/*
 * Connects one voice matcher to one speaker diarizer and hands both out as a single object. The
 * matcher gets what it needs as a getter and callbacks, so the database, the user and the model
 * path are looked up at the time of use, not at the start. The diarizer does the embedding work
 * until `stop` unloads it.
 */
import { runInBackground } from '@main/background'
import { getDatabase } from '@main/database/connection'
import { getModelState } from '@main/database/models/model-states'
import type { ModelDownloadService } from '@main/offline/models/download-service'
import { getReadyModelPath } from '@main/offline/models/ready-models'
import { isRecording } from '@main/recording/is-recording'
import { getCurrentUserId } from '@main/session'
import { SherpaOnnxDiarizer } from '@node/speakers/diarize/sherpa-onnx-diarizer'
import { VOICEPRINT_MODEL_ID } from '@shared/live-speakers/params'
import { isDownloadUnderWay } from '@shared/models/model-state'
import { LocalVoiceMatcher } from './matcher'

export interface VoiceMatching {
  matcher: LocalVoiceMatcher
  matchVoices: LocalVoiceMatcher['matchVoicesAfterSave']
  stop(): Promise<void>
}

export function startVoiceMatching({ models }: { models: ModelDownloadService }): VoiceMatching {
  const diarizer = new SherpaOnnxDiarizer()
  const matcher = new LocalVoiceMatcher({
    // A start without a database must not fail for it.
    get db() {
      return getDatabase()
    },
    getUserId: getCurrentUserId,
    isRecording,
    // Looked up on each call, so a model that became ready after the start is found without
    // building a new matcher.
    getModelPath: () => getReadyModelPath(getDatabase(), VOICEPRINT_MODEL_ID),
    startModelDownload: () => startModelDownload(models),
    embedSpeakers: (...job) => diarizer.embedSpeakers(...job),
  })
  // The arrow function keeps `matcher` as `this`, so `matchVoices` can be passed around alone.
  return { matcher, matchVoices: (stagingId) => matcher.matchVoicesAfterSave(stagingId), stop: () => diarizer.unload() }
}

/** Whoever is recognised by voice needs this model, whatever they chose for speaker labels. */
function startModelDownload(models: ModelDownloadService): void {
  // Undefined when the database has no row for the model yet.
  const state = getModelState(getDatabase(), VOICEPRINT_MODEL_ID)?.state
  if (isDownloadUnderWay(state) || models.isInProgress(VOICEPRINT_MODEL_ID)) return
  runInBackground('[voice-local] the speaker model', () =>
    models.startDownload(VOICEPRINT_MODEL_ID, state === 'failed'),
  )
}
