/*
 * Builds the shared objects for local recordings, registers their handlers and connects the change
 * events to the pages. A written transcript updates the title index and is pushed to its owner's
 * pages. A change to the recordings is broadcast and also settles those that stay on this
 * computer, as does a change of user. One `stop` ends all these subscriptions.
 */
import { localRecordings } from '@bridge/namespaces/offline/queue'
import { offlineSync } from '@bridge/namespaces/offline/sync'
import { getDatabase } from '@main/database/connection'
import { transaction } from '@main/database/statements'
import { getRecordingOwnerId, listPending } from '@main/database/sync/pending-sync'
import { settleKeptRow } from '@main/database/sync/pending-sync-states'
import { combineStops, type Service } from '@main/lifecycle'
import { getCurrentUserId, onUserChanged } from '@main/session'
import { broadcast } from '@main/window/push'
import { Emitter } from '@shared/events'
import type { StagingId } from '@shared/ids'
import { registerLocalAudioProtocol } from './audio/protocol'
import { BusyRecordings } from './busy'
import { emitLocalRecordingsChanged, onLocalRecordingsChanged, onStagingFileWritten } from './changes'
import type { LocalRecordingEvents } from './events'
import { LocalRecordingLedger } from './ledger'
import { serveLocalRecordings } from './serve'
import { TitleIndex } from './title-index'

export interface LocalRecordings extends Service {
  ledger: LocalRecordingLedger
  busy: BusyRecordings
  events: Emitter<LocalRecordingEvents>
  titles: TitleIndex
  stop(): void
}

export function startLocalRecordings(): LocalRecordings {
  // The function itself is passed, not its result, so the index asks for the database each time it
  // needs it.
  const titles = new TitleIndex(getDatabase)
  const events = new Emitter<LocalRecordingEvents>()
  const ledger = new LocalRecordingLedger(getDatabase)
  const busy = new BusyRecordings()
  serveLocalRecordings(titles, events, busy)
  // The subscriptions begin while this object is being built, and each hands back the function
  // that ends it. `titles.stop()` comes along so that background reading stores nothing more.
  return {
    ledger,
    busy,
    titles,
    events,
    stop: combineStops(
      onStagingFileWritten((file) => titles.store(file)),
      onStagingFileWritten(({ stagingId }) => pushTranscriptChange(stagingId)),
      onLocalRecordingsChanged(() => broadcast(localRecordings.onRecordingsChanged)),
      onLocalRecordingsChanged(settleKeptRecordings),
      onUserChanged(settleKeptRecordings),
      ledger.on('ask-about-keeping-text', pushKeepTextQuestion),
      registerLocalAudioProtocol(),
      () => titles.stop(),
    ),
  }
}

function pushTranscriptChange(stagingId: StagingId): void {
  // Transcripts can be written while another account is signed in, and a new recording may have no
  // owner yet. In both cases nothing is pushed.
  if (isOwnerSignedIn(stagingId)) broadcast(localRecordings.onTranscriptChanged, stagingId)
}

function pushKeepTextQuestion(clientStagingId: StagingId): void {
  if (isOwnerSignedIn(clientStagingId)) broadcast(offlineSync.onKeepTextQuestion, { clientStagingId })
}

function isOwnerSignedIn(stagingId: StagingId): boolean {
  const userId = getCurrentUserId()
  // Without the null check, a missing user could match a missing owner.
  return userId !== null && getRecordingOwnerId(getDatabase(), stagingId) === userId
}

/** A recording that stays on this computer has nothing to wait for: once its follow-up work is done, it is settled. */
function settleKeptRecordings(): void {
  const userId = getCurrentUserId()
  if (!userId) return
  const db = getDatabase()
  const kept = listPending(db, userId).filter((row) => row.cloud_sync_opted_out === 1)
  // This return also ends a loop: the function listens for the very event it emits below. With two
  // kept rows, the first run settles both and emits; the run this causes finds none pending and
  // stops here.
  if (kept.length === 0) return
  // One transaction settles all the rows or none, and listeners are told only after it has ended.
  transaction(db, () => {
    for (const { id } of kept) settleKeptRow(db, id)
  })
  emitLocalRecordingsChanged()
}
