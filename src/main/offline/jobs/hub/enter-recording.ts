/*
 * Puts a finished transcription into the local ledger and then files it into the collections
 * chosen for the job. An error from the ledger reaches the caller and nothing is filed, whereas a
 * collection that fails is logged and handed back by id, so the recording stays listed.
 */
import { addLocalCollectionMembers } from '@main/database/local/collection-members'
import type { Db } from '@main/database/statements'
import type { EnrichedRecording } from '@main/offline/enrich/recording'
import type { FinishedTranscription } from '@main/offline/recordings/ledger'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { WorkerNeeds } from './needs'
import type { JobOptions } from './options'

const log = createLogger('hub-transcribe')

/** Lists a recording whose transcript is on disk. Returns the collections in which it could not be filed. */
export function enterRecording(
  { db, recordings }: Pick<WorkerNeeds, 'db' | 'recordings'>,
  recording: EnrichedRecording,
  { sttModelId, surface, sourceFilename, cloudSyncOptedOut, collectionIds }: JobOptions,
  facts: Pick<FinishedTranscription, 'durationSeconds' | 'language' | 'initialState'>,
): string[] {
  const chosen = { sttModelId, surface, sourceFilename, cloudSyncOptedOut }
  // Later spreads win, so the facts of the transcription take precedence over fields of the same
  // name.
  recordings.ledger.recordLocalTranscription({ ...recording, ...chosen, ...facts })
  return fileTranscriptIntoCollections(db, recording, collectionIds)
}

function fileTranscriptIntoCollections(db: Db, recording: EnrichedRecording, collectionIds: string[] = []): string[] {
  const { userId, clientStagingId } = recording
  const failed: string[] = []
  // The set drops repeated ids, so a collection is tried, and reported as failed, at most once.
  for (const collectionId of new Set(collectionIds)) {
    // Caught inside the loop, so one failing collection does not keep the rest from being tried.
    try {
      addLocalCollectionMembers(db, userId, collectionId, [clientStagingId])
    } catch (error) {
      log.warn(`could not file ${clientStagingId} into collection ${collectionId}: ${errorMessage(error)}`)
      failed.push(collectionId)
    }
  }
  return failed
}
