import { pingHealth } from '@main/cloud/reachability'
import { type Db, transaction } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { markMediaUploadPending } from '@main/database/sync/pending-sync-states'
import { atLeast, normalizeSyncLevel } from '@shared/recordings/levels'
import { delay } from '@shared/time/delay'
import { DAY } from '@shared/time/durations'
import { whyMayNotLeave } from '../may-leave'
import { reopenArrivedRecording } from '../recordings/reopen-arrived'
import type { OfflineSyncService } from '../recordings/service'
import type { ImprovableRecording } from './recording'
import { ImproveStop } from './stop'
import type { Patience } from './wait'

interface Upload extends Patience {
  sync: Pick<OfflineSyncService, 'syncNow'>
}

/** Sends the sound as the recording's own upload. Resolves with false when the words had just arrived without it. */
export async function sendSound(db: Db, recording: ImprovableRecording, upload: Upload): Promise<boolean> {
  const { sync, signal, pollMs } = upload
  const { clientStagingId, name } = recording
  // Otherwise the recording would go up later, whatever the person has decided by then.
  if (!(await pingHealth())) throw new ImproveStop('OFFLINE', 'The cloud service does not answer')
  let level = transaction(db, () => oweSound(db, recording))
  for (;;) {
    const sent = await untilAborted(signal, sync.syncNow(clientStagingId, { name, level, waitMs: DAY }))
    if (!('code' in sent)) {
      if (!sent.mediaPending) return true
      level = undefined
    } else if (sent.code === 'ALREADY_SYNCED') return level === undefined
    else if (sent.code === 'ALREADY_SYNCING') await delay(pollMs, signal)
    else throw new ImproveStop('UPLOAD_FAILED', sent.error)
    signal.throwIfAborted()
    assertStillGoes(db, recording)
  }
}

/** Ask before any further try: it would send what the person has meanwhile decided to keep here. */
export function assertStillGoes(db: Db, recording: ImprovableRecording): void {
  if (whyMayNotLeave(db, recording, 'text') === 'level') {
    throw new ImproveStop('PRIVATE', 'The recording is to stay on this computer')
  }
}

/**
 * A recording whose words have arrived is sent again for its sound: its row, which may have gone, says so. Returns the level
 * that it still has to get.
 */
function oweSound(db: Db, recording: ImprovableRecording): 'audio' | undefined {
  const { userId, clientStagingId, cloudTranscriptId } = recording
  const row = getSyncRowByStagingId(db, userId, clientStagingId)
  if (cloudTranscriptId && !row) {
    reopenArrivedRecording(db, { ...recording, cloudTranscriptId }, 'audio')
    return
  }
  if (cloudTranscriptId && row?.server_transcript_id) markMediaUploadPending(db, row.id)
  return row && atLeast(normalizeSyncLevel(row.sync_scope), 'audio') ? undefined : 'audio'
}

/** Rejects at once when the signal fires, whatever becomes of the work. */
function untilAborted<Result>(signal: AbortSignal, work: Promise<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    const abort = () => reject(signal.reason)
    if (signal.aborted) abort()
    signal.addEventListener('abort', abort)
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort))
  })
}
