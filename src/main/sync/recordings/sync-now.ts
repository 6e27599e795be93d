/*
 * Puts one recording at the head of the sync and turns the service's events into a single answer.
 * It first refuses what has arrived in full, is trashed or unknown, or is already uploading, then
 * binds the recording for the cloud and starts listening. The first of these settles the answer:
 * arrival, a final error, withdrawal, a change of user, the time limit or an unreachable cloud.
 * Whichever it is, the timer and listeners are then removed.
 */
import type { CloudSyncLevel, SyncedRecording, SyncNowFailure } from '@bridge/namespaces/offline/cloud-requests'
import { isCloudReachable } from '@main/cloud/reachability'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId, isCloudBound, isTrashedSyncRow } from '@main/database/sync/pending-sync'
import { bindForCloud } from '@main/database/sync/pending-sync-levels'
import { combineStops } from '@main/lifecycle'
import { onLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { recordingNotFound } from '@main/offline/recordings/for-recording'
import { onUserChanged } from '@main/session'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { MEDIA_NOT_SENT, NETWORK_UNREACHABLE } from '@shared/failure-texts'
import type { StagingId, UserId } from '@shared/ids'
import { refusal } from '@shared/results'
import { MINUTE, type Milliseconds } from '@shared/time/durations'
import type { OfflineSyncService } from './service'
import { findSyncStage } from './stage'

const WAIT_MS = 2 * MINUTE

export interface SyncNowOptions {
  /** As the person knows it. */
  name?: string | null
  /** Without one, a recording that was to stay here goes with its sound. */
  level?: CloudSyncLevel
  /**
   * Bounds only the waiting, two minutes by default. The upload is not cancelled when it runs out.
   */
  waitMs?: Milliseconds
}

type Outcome = SyncedRecording | SyncNowFailure

/** Sends one recording before the others, and waits until it has arrived. After the wait it still goes on. */
export async function syncNow(
  sync: OfflineSyncService,
  db: Db,
  userId: UserId,
  clientStagingId: StagingId,
  { name = null, level, waitMs = WAIT_MS }: SyncNowOptions = {},
): Promise<Outcome> {
  const row = getSyncRowByStagingId(db, userId, clientStagingId)
  // Read before anything changes, and kept: the error listener below needs to know whether the
  // words had already arrived at the start.
  const stage = findSyncStage(db, userId, clientStagingId)
  // A recording whose words have arrived but whose sound is pending goes on. One without a row
  // counts as complete.
  if (stage === 'arrived' && !row?.media_upload_pending) {
    return refusal('ALREADY_SYNCED', 'This recording is in the cloud already')
  }
  if (!row || isTrashedSyncRow(row)) return recordingNotFound(clientStagingId)
  if (row.state === 'uploading') return refusal('ALREADY_SYNCING', 'This recording is on its way to the cloud')
  // A level that was asked for wins. Otherwise a recording already bound for the cloud passes
  // undefined, and one that was to stay here gets "audio".
  bindForCloud(db, userId, clientStagingId, level ?? (isCloudBound(row) ? undefined : 'audio'))

  // The promise's callback runs at once and replaces this, so the real cleanup is in place before
  // the function returns.
  let stopWaiting = () => {}
  const outcome = new Promise<Outcome>((resolve, reject) => {
    const giveUp = () =>
      resolve(refusal('FLUSH_TIMED_OUT', 'The recording is still on its way to the cloud, and goes on by itself'))
    const timer = setTimeout(giveUp, waitMs)
    const stopped = () => resolve(refusal('STOPPED', 'The sync was stopped'))
    // The listeners are attached before sendFirst is called, so that an event sent early is not
    // missed.
    stopWaiting = combineStops(
      () => clearTimeout(timer),
      sync.on('complete', ({ clientStagingId: id, serverTranscriptId, serverMediaId, mediaPending }) => {
        if (id === clientStagingId) resolve({ clientStagingId, serverTranscriptId, serverMediaId, mediaPending })
      }),
      sync.on('error', ({ clientStagingId: id, terminal, error, status, code }) => {
        // Of a recording whose words have arrived, the sound alone was to follow. Later tries are nobody's to wait for.
        const isSoundRefused = stage === 'arrived' && error.startsWith(MEDIA_NOT_SENT)
        // Errors of other recordings, and passing ones that the service will retry, do not end the
        // wait.
        if (id !== clientStagingId || !(terminal || isSoundRefused)) return
        resolve({ ...refusal('SYNC_FAILED', error.replace(MEDIA_NOT_SENT, '')), status, syncErrorCode: code })
      }),
      onLocalRecordingsChanged(() => {
        // The event does not say which recording changed, so the stage is read again, and only a
        // withdrawal ends the wait.
        if (findSyncStage(db, userId, clientStagingId) === 'withdrawn') stopped()
      }),
      onUserChanged(stopped),
    )
    // When the cloud cannot be reached, the caller hears so as soon as sendFirst is done instead
    // of waiting out the limit. If an event has settled the promise by then, this resolve has no
    // effect.
    sync.sendFirst({ clientStagingId, userId, name }).then(() => {
      if (!isCloudReachable()) resolve(OFFLINE)
    }, reject)
  })
  // Runs on success, refusal and rejection alike. Otherwise each call would leave its listeners
  // behind.
  return outcome.finally(stopWaiting)
}

const OFFLINE: SyncNowFailure = {
  ...refusal('SYNC_FAILED', FAILURE_SENTENCES.recordingSyncWaits),
  syncErrorCode: NETWORK_UNREACHABLE,
}
