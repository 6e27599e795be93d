/*
 * Builds the long-lived services around one store and one data directory and hands them to the
 * routes as a single object. Construction order matters: the work directory is emptied first, then
 * storage, models and speech are made, then the queues that use them. A finished transcription
 * leads on to voice recognition and perhaps a mail. The returned `stop` winds down the background
 * work begun here.
 */
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { LanguageModel, type LanguageModelOptions } from '@cloud/areas/ai/language-model'
import { findInstalledModels, findLiveSpeakerModels, listLanguageModels } from '@cloud/areas/downloads/installed-models'
import { OwnModels } from '@cloud/areas/downloads/own-models'
import type { DownloadSources } from '@cloud/areas/downloads/sources'
import { Finalizer } from '@cloud/areas/finalize/finalizer'
import { LiveRelay } from '@cloud/areas/live/relay/relay'
import { findMedia } from '@cloud/areas/media/media'
import { AudioPreparer } from '@cloud/areas/playback/playable-audio'
import { getPreferences } from '@cloud/areas/preferences/preferences'
import { createSearchIndexer } from '@cloud/areas/search/index-recordings'
import { keepEmptyingTrash } from '@cloud/areas/sessions/trash'
import { InstalledSpeech, type SpeechOptions } from '@cloud/areas/speech/installed-speech'
import { SourceEngine } from '@cloud/areas/speech/source-engine'
import { keepRemovingAbandonedParts, removeGarbage } from '@cloud/areas/storage/garbage'
import { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { StorageStandIn } from '@cloud/areas/storage-providers/stand-in'
import { TranscriptionPace } from '@cloud/areas/transcription/pace'
import { TranscriptionQueue } from '@cloud/areas/transcription/queue'
import { createJobRunner } from '@cloud/areas/transcription/transcribe-media'
import { mailReadyRecording } from '@cloud/areas/transcripts/ready-mail'
import { TranslationQueue } from '@cloud/areas/translations/translation-queue'
import { createLinkImporter } from '@cloud/areas/uploads/link-import'
import { createSoundJoiner } from '@cloud/areas/uploads/meeting-picture'
import { RecordingVoices } from '@cloud/areas/voices/recording-voices'
import { VoiceMeter } from '@cloud/areas/voices/sound'
import { deleteExpiredSamples } from '@cloud/areas/voices/store/samples'
import type { Store } from '@cloud/store/store'

export interface BackendOptions {
  /** Made when it is missing. Holds the store, with the signing key and the ports, and the recordings' files. */
  dataDir: string
  downloads?: DownloadSources
  languageModel?: LanguageModelOptions
  speech?: SpeechOptions
}

/**
 * Derived from the returned object, so a service added there appears in this type by itself.
 */
export type Backends = ReturnType<typeof startBackends>

/** What the routes work with beside the store: files, engines, the relay and the queue. */
export function startBackends(store: Store, { dataDir, downloads = {}, ...options }: BackendOptions) {
  const workDir = join(dataDir, 'work')
  // Leftovers of an earlier run go before anything is given this directory. The call is
  // synchronous, and `force` lets a first start pass when the directory does not exist yet.
  rmSync(workDir, { recursive: true, force: true })
  const sourceEngine = new SourceEngine(workDir, downloads)
  // A function rather than a list, so each caller looks again and models installed or removed
  // while the service runs are taken into account without a restart.
  const findModels = () => findInstalledModels(dataDir, downloads.modelsSource, sourceEngine.findProgram())

  const storage = new ObjectStorage(dataDir, workDir)
  const stopRemovingParts = keepRemovingAbandonedParts(store, storage)
  const languageModel = new LanguageModel(
    () => listLanguageModels(findModels()),
    options.languageModel,
    (userId) => getPreferences(store, userId, 'ai').model,
  )
  const speech = new InstalledSpeech({ ...options.speech, workDir, sourceEngine, findModels })
  const relay = new LiveRelay(store, speech, languageModel, () => findLiveSpeakerModels(findModels(), downloads))
  const pace = new TranscriptionPace()
  const translations = new TranslationQueue(store, languageModel)
  translations.resume()
  // Everything below shares these same instances. A second pace or translation queue made
  // elsewhere would not know of the work in this one.
  const needs = { store, storage, speech, workDir, pace, findModels, translations }
  const meter = new VoiceMeter({ ...needs, ownModels: new OwnModels(dataDir, downloads) })
  const recordingVoices = new RecordingVoices({ ...needs, meter })
  const runJob = createJobRunner(needs)
  // The job runs in two steps: the awaited part does the work, and the function it returns stores
  // the result when the queue calls it.
  const transcriptions = new TranscriptionQueue(store, async (job, signal) => {
    const storeResult = await runJob(job, signal)
    // The result is stored before the transcript is looked up, so that a transcript this job has
    // just made can be found. If the medium is gone or has no transcript, nothing follows. A
    // repeated job has its voices recognised again but sends no second mail.
    return () => {
      storeResult()
      const transcriptId = findMedia(store, job.userId, job.mediaId)?.transcriptId
      if (!transcriptId) return
      recordingVoices.recogniseLater(job.userId, transcriptId)
      if (!job.isRepeat) mailReadyRecording(store, job.userId, transcriptId)
    }
  })
  // Resumed only now, because finished jobs use `recordingVoices` and `runJob` from above.
  transcriptions.resume()
  const audioPreparer = new AudioPreparer(needs)
  const searchIndexer = createSearchIndexer(store)
  searchIndexer.resume()

  /** Ends the work on recordings whose rows are gone, and removes their files. */
  async function cleanUpDeleted(): Promise<void> {
    // Both queues are told to cancel before the files are removed, so that work on a deleted
    // recording is called off first.
    transcriptions.cancelIfDeleted()
    translations.cancelIfDeleted()
    await removeGarbage(store, storage)
  }
  // Voices are otherwise deleted as their user's are read, and some users never come back.
  const stopEmptyingTrash = keepEmptyingTrash(store, () => deleteExpiredSamples(store), cleanUpDeleted)

  return {
    storage,
    languageModel,
    speech,
    relay,
    transcriptions,
    pace,
    canFindSpeakers: () => Boolean(findModels().speakerModels),
    translations,
    voices: { meter, storage, recordings: recordingVoices },
    finalizer: new Finalizer(needs, transcriptions, relay),
    audioPreparer,
    joinMeetingSound: createSoundJoiner(needs),
    importLink: createLinkImporter(needs),
    storageStandIn: new StorageStandIn(dataDir),
    // Wrapped so that callers need not know the indexer: the call that starts indexing also picks
    // up later changes.
    indexChanges: () => searchIndexer.resume(),
    cleanUpDeleted,
    async stop(): Promise<void> {
      // The recurring chores are called off before the services they rely on are stopped.
      stopEmptyingTrash()
      stopRemovingParts()
      // All are asked to stop at once, and the call waits for the slowest. If one rejects, it
      // rejects straight away without awaiting the others.
      await Promise.all([
        audioPreparer.stop(),
        searchIndexer.stop(),
        relay.stop(),
        transcriptions.stop(),
        recordingVoices.stop(),
        translations.stop(),
        speech.stop(),
        languageModel.stop(),
      ])
    },
  }
}
